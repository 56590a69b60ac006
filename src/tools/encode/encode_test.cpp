#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "tools/encode/decoder.h"
#include "tools/encode/encoder.h"
#include "tools/test_support.h"

namespace tools {

namespace {

class EncodeAndDecode : public ToolTest {
 protected:
  EncodeAndDecode() { Make("data.bin", bytes); }
  void Clear() { ASSERT_TRUE(Shell("rm -rf text out; mkdir text out")); }
  int Encode(Encoding encoding, int lines = kNoLineLimit) {
    return EncodeFile({At("data.bin"), MakeFolder("text"), encoding, lines}, host, progress).code;
  }
  int Decode(std::string_view first) {
    return DecodeFile({At(first), MakeFolder("out")}, host, progress).code;
  }
  int DecodeFirst() {
    const std::string names = NamesIn("text");
    return Decode("text\\" + names.substr(0, names.find(' ')));
  }
  int DecodeText(std::string_view text) {
    Make("mail", text);
    return Decode("mail");
  }

  const std::string bytes = RandomBytes(400'001);
};

TEST_F(EncodeAndDecode, WeAndOthersReadWhatWeWrite) {
  for (const Encoding encoding : {Encoding::Mime, Encoding::Uue, Encoding::Xxe})
    for (const int lines : {kNoLineLimit, 2000, 500}) {
      SCOPED_TRACE(std::to_string(static_cast<int>(encoding)) + " " + std::to_string(lines));
      Clear();
      ASSERT_EQ(Encode(encoding, lines), kSucceeded);
      EXPECT_EQ(DecodeFirst(), kSucceeded);
      EXPECT_TRUE(Shell("cmp data.bin out/data.bin && rm out/*"));
      const auto reads = [&](const std::string& program, const std::string& line) {
        if (Installed(program))
          EXPECT_TRUE(Shell("cd out && " + line + " 2>&1 && cmp data.bin ../data.bin && rm *")) << program;
      };
      // Bare parts of UUE and XXE have no subject line that tells their order.
      reads("uudeview",
            encoding == Encoding::Mime ? "uudeview -i -q ../text/*" : "cat ../text/* | uudeview -i -q -");
      if (encoding == Encoding::Uue) reads("uudecode", "cat ../text/* | uudecode");
      if (encoding == Encoding::Mime && lines == kNoLineLimit)
        reads("munpack", "munpack -q ../text/data.b64");
    }
}

TEST_F(EncodeAndDecode, WeReadWhatOthersWrite) {
  const struct {
    const char *program, *arguments;
  } writers[] = {
      {"uuencode", "data.bin data.bin > text/a"},    {"mpack", "-s x -o text/a data.bin"},
      {"mpack", "-s x -m 90000 -o text/a data.bin"}, {"uuenview", "-x data.bin > text/a"},
      {"uuenview", "-y data.bin > text/a"},          {"uuenview", "-u -2000 -od text data.bin"},
      {"uuenview", "-y -1000 -od text data.bin"},    {"binhex", "-d data.bin > text/a"},
  };
  for (const auto& [program, arguments] : writers) {
    if (!Installed(program)) continue;
    SCOPED_TRACE(arguments);
    Clear();
    ASSERT_TRUE(Shell(std::string(program) + " " + arguments));
    EXPECT_EQ(DecodeFirst(), kSucceeded);
    EXPECT_TRUE(Contents("out\\data.bin") == bytes) << NamesIn("out");
  }
}

TEST_F(EncodeAndDecode, SetsHaveNoNeedlessPartAndMissOneThatIsGone) {
  EXPECT_EQ(EncodeFile({Make("report12.doc", std::string(900, 'x')), MakeFolder("text"), Encoding::Uue, 5},
                       host, progress)
                .code,
            kSucceeded);
  EXPECT_EQ(NamesIn("text"), "report11.uue report12.uue");
  ASSERT_TRUE(Shell("rm text/report12.uue"));
  EXPECT_EQ(DecodeFirst(), kPartMissing);
}

TEST_F(EncodeAndDecode, TextsAndWhatComesOfThem) {
  const struct {
    const char* text;
    int code;
    const char *names, *first;
  } cases[] = {
      {"begin with this\n:-)\n", kNothingDecoded, "", ""},
      {"begin 644 my file.txt\r#86)C\r`\rend\r", kSucceeded, "my file.txt", "abc"},
      {"begin 644 ../..\n#86)C\n\nFrom: x\n!9```\nend", kSucceeded, "uue000.txt", "abcd"},
      {"begin 644 a\n#86)C\nend\nsum -r/size 1/3\n", kWrongChecksum, "a", "abc"},
      {"Content-Type: text/plain\n\nbegin 644 a\n#86)C\nend\n", kSucceeded, "a", "abc"},
      {"Content-Type: a/b; name=a\nContent-Transfer-Encoding: base64\n\nYW%Jj\nZA==\n", kIllegalCharacters,
       "a", "abcd"},
      {"Content-Type: a/b; name=a\nContent-Transfer-Encoding: quoted-printable\n\na=3D=\nb=20 \n", kSucceeded,
       "a", "a=b \n"},
      {"=ybegin size=3 name=a\nklm\n=yend crc32=1\n", kWrongChecksum, "a", "ABC"},
      {"=ybegin size=4 name=a\nklm\n=yend\n", kPartMissing, "a", "ABC"},
      {"=ybegin size=3 name=a\nklm\n", kPartMissing, "a", "ABC"},
      {"Content-Type: multipart/mixed; boundary=o\n\n--o\nContent-Type: a/b; name=a\n"
       "Content-Transfer-Encoding: base64\n\nYWJj\n",
       kPartMissing, "a", "abc"},
      {"Content-Type: message/partial; id=1; number=2\n\nabc\n", kPartMissing, "", ""},
      {"Content-Type: multipart/mixed;\n boundary=\"o\"; x=\"y\"\n\n--o\nContent-Type: multipart/x; "
       "boundary=i\n\n--i\n"
       "Content-Type: a/b; name=\"b\"\n\n1\n--i--\n--o\nContent-Type: a/b; x=\"name=z\"; "
       "name=a\n\n2\n--o--\nrest\n",
       kSucceeded, "a b", "2"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    Clear();
    EXPECT_EQ(DecodeText(c.text), c.code);
    EXPECT_EQ(NamesIn("out"), c.names);
    if (*c.names) EXPECT_EQ(Contents("out\\" + std::string(c.names[1] == ' ' ? "a" : c.names)), c.first);
  }
}

// As several mail programs write them: the body of a multipart, and the files that it holds.
TEST_F(EncodeAndDecode, TakesEveryAttachment) {
  const struct {
    const char* parts;
    std::vector<std::pair<const char*, const char*>> files;
  } cases[] = {
      // without a type; the disposition first; folded; none of the name in the type
      {"--o\nContent-Disposition: attachment; filename=\"a.sh\"\n\n#!/bin/sh\necho\n\n"
       "--o\nContent-Disposition: attachment;\n\tfilename=\"x.pdf\"\nContent-Transfer-Encoding: base64\n"
       "Content-Type: application/pdf\n\nYWJj\n--o--\n",
       {{"a.sh", "#!/bin/sh\necho\n"}, {"x.pdf", "abc"}}},
      // names with their charset, in pieces, and as encoded words
      {"--o\nContent-Type: a/b\nContent-Disposition: attachment; filename*=UTF-8''%C3%A4%20b.txt\n\n1\n"
       "--o\nContent-Type: a/b; name*0*=iso-8859-1'de'%FC; name*1=\".txt\"\n\n2\n"
       "--o\nContent-Type: a/b; name=\"=?utf-8?B?w7Y=?= =?utf-8?Q?_1=2Etxt?=\"\n\n3\n--o--\n",
       {{"ä b.txt", "1"}, {"ü.txt", "2"}, {"ö 1.txt", "3"}}},
      // a text that looks like a mail and like UUE, an empty file, and one within a forwarded mail
      {"--o\nContent-Type: text/plain; name=log\n\nContent-Type: x\nbegin 644 y\n"
       "--o\nContent-Type: text/plain; name=empty\n\n"
       "--o\nContent-Type: message/rfc822\n\nSubject: x\nContent-Type: multipart/mixed; boundary=o.2\n\n"
       "--o.2\nContent-Disposition: inline; filename=inner\n\nin\n--o.2--\n\n--o--\n",
       {{"empty", ""}, {"inner", "in"}, {"log", "Content-Type: x\nbegin 644 y"}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.parts);
    Clear();
    EXPECT_EQ(DecodeText(std::string("Content-Type: multipart/mixed; boundary=\"o\"\n\nno file\n") + c.parts),
              kSucceeded);
    for (const auto& [name, contents] : c.files) EXPECT_EQ(Contents("out\\" + std::string(name)), contents);
    EXPECT_TRUE(Shell("test $(ls out | wc -l) = " + std::to_string(c.files.size()))) << NamesIn("out");
  }
}

TEST_F(EncodeAndDecode, AFolderOfMailsIsReadMailByMail) {
  EXPECT_EQ(DecodeText("From a\nContent-Type: text/plain; name=1\n\none\n>From here\n\n"
                       "From b\nContent-Type: multipart/mixed; boundary=o\n\n"
                       "--o\nContent-Type: text/plain; name=2\n\ncut\n\n"
                       "From c\nSubject: x\nContent-Type: text/plain; name=3\n\nthree\n"),
            kSucceeded);
  EXPECT_EQ(Contents("out\\1") + Contents("out\\2") + Contents("out\\3"), "one\n>From here\ncut\nthree\n");
}

TEST_F(EncodeAndDecode, NoOldFileAndNoInputIsLost) {
  Make("out\\a", "old");
  host.Answer(kOk, At("out\\a"));
  EXPECT_EQ(DecodeText("begin 644 a\n#86)C\nend\nsum -r/size 1/3\n"), kWrongChecksum);
  EXPECT_EQ(Contents("out\\a"), "old");

  host.Answer(kCancel).Answer(kCancel);
  Make("out\\self.uue", "begin 644 self.uue\n#86)C\nend\n");
  EXPECT_EQ(Decode("out\\self.uue"), kNothingDecoded);
  EXPECT_EQ(host.Questions().back().text, LoadLangString(text::kCannotCreateChangeName));
  EXPECT_EQ(EncodeFile({At("out\\self.uue"), At("out"), Encoding::Uue}, host, progress).code, kStopped);
  EXPECT_EQ(host.Questions().back().text, LoadLangString(text::kCannotCreateChangeName));

  progress.Cancel();
  EXPECT_EQ(Encode(Encoding::Uue), kStopped);
  EXPECT_EQ(NamesIn("text"), "");
}

}  // namespace

}  // namespace tools
