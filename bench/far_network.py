#!/usr/bin/python3
"""far_network.py MS COMMAND...: runs the command where this machine can also be reached as 10.99.0.2, MS milliseconds
away in each direction. Its own address there is 10.99.0.1.

For a network namespace of its own: unshare -rn far_network.py 25 COMMAND"""
import collections, fcntl, os, select, struct, subprocess, sys, time

TUNSETIFF, IFF_TUN, IFF_NO_PI = 0x400454CA, 1, 0x1000
delay = float(sys.argv[1]) / 1000
link = os.open("/dev/net/tun", os.O_RDWR)
fcntl.ioctl(link, TUNSETIFF, struct.pack("16sH22x", b"far", IFF_TUN | IFF_NO_PI))
for setting in "link set lo up", "address add 10.99.0.1/24 dev far", "link set far up":
    subprocess.run(["ip", *setting.split()], check=True)

command = subprocess.Popen(sys.argv[2:])
under_way = collections.deque()
while command.poll() is None:
    wait = under_way[0][0] - time.monotonic() if under_way else 0.1
    if select.select([link], [], [], max(0, wait))[0]:
        packet = os.read(link, 65536)
        # Sender and receiver change places, so it comes back as if the other address had sent it. No checksum
        # changes by that.
        under_way.append((time.monotonic() + delay, packet[:12] + packet[16:20] + packet[12:16] + packet[20:]))
    while under_way and under_way[0][0] <= time.monotonic():
        os.write(link, under_way.popleft()[1])
sys.exit(command.returncode)
