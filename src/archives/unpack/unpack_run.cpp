#include "archives/unpack/unpack_run.h"

#include <algorithm>
#include <utility>

#include "archives/unpack/entry_file.h"
#include "fileops/copy/target_place.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"

namespace archives {
namespace {

constexpr std::size_t kMostPending = 96;  // each holds an open file
// Small files go to a helper together: to wake it takes as long as to decode one of them.
constexpr std::size_t kMostTogether = 16;
constexpr std::int64_t kBytesTogether = 64 << 10;

std::int64_t SizeOf(const WantedEntry& wanted) {
  return wanted.entry ? wanted.entry->SizeForSum() : 0;
}

// Whether the user wants what came of a damaged entry.
bool KeepsDamaged(int type, Result result) {
  const auto settings = CurrentSettings();
  return type == kZip && (settings->noDelete || (settings->openPartial && result != Result::BadCrc));
}

}  // namespace

// One file. As a sink it keeps nothing, but shows the progress and notices a stop.
struct UnpackRun::Job : Sink {
  Job(UnpackRun& owner, const WantedEntry& entry) : run(owner), wanted(entry), data(entry.entry) {}

  Result Reached(std::int64_t done, std::int64_t whole) override {
    Progress& progress = *run.operation_.progress;
    if (std::exchange(seeking, false)) progress.Action(run.action_);
    if (shown && whole > 0) progress.Percent(static_cast<int>(100.0 * done / whole));
    return GoOn();
  }
  Result Seeking() override {
    seeking = true;
    run.operation_.progress->Action(LoadLangString(text::kSeeking) + "\\|/-"[NowMs() / 250 % 4]);
    return GoOn();
  }
  bool Keeps() const override { return false; }
  bool StartAnew() override { return true; }
  Result GoOn() const {
    return !run.stopped_ && run.operation_.progress->GoOn() ? Result::Ok : Result::Aborted;
  }

  UnpackRun& run;
  const WantedEntry wanted;
  const ArchiveEntry* data;  // the entry that has the contents; null: they are `line`
  std::string line, target;
  HeldPath held;  // the target, in the folder that the file is made in
  bool replaces = false, seeking = false;
  Entry old = {};  // what it replaces, as it was then
  EntryFile file{*this};
  Result result = Result::Ok;
  ThreadPool::Ticket ticket;
  std::atomic<bool> shown = false, begun = false, ended = false;
};

UnpackRun::UnpackRun(const UnpackRequest& request, Archive& archive, const TableOfContents& contents,
                     Operation& operation, EntryTargets& targets, EntryStates* states)
    : request_(request),
      archive_(archive),
      contents_(contents),
      operation_(operation),
      targets_(targets),
      states_(states),
      action_(LoadLangString(request.target ? text::kUnpackAction : text::kVerifyAction)),
      chosen_(std::max<std::size_t>(request.entries.size(), 1)),
      entryFolders_(operation, request.target.value_or("")),
      helpers_(CoreCount()) {
  (void)archive.Source().file.Stat(archiveFile_);
  targets_.beforeQuestion = [this] {
    EndPending();  // their errors come before it
    CheckFoldersAgain();
    return !stopped_;
  };
}

UnpackRun::~UnpackRun() {
  stopped_ = true;
  targets_.beforeQuestion = {};
}

UnpackResult UnpackRun::Run(std::span<const WantedEntry> wanted) {
  std::int64_t total = operation_.doneBytes;
  for (const WantedEntry& each : wanted) {
    total += SizeOf(each);
    ++chosen_[each.chosen].left;
  }
  operation_.progress->Action(action_);
  operation_.progress->Total(total);
  several_ = wanted.size() > 1;
  sideBySide_ = archive_.SideBySide() && several_;
  result_.entries.reserve(wanted.size());

  if (!Testing()) NoteFolders(wanted);
  for (const WantedEntry& each : wanted)
    if (!stopped_) Take(each);
  EndPending();
  for (const Link& link : links_)
    if (link.wanted.entry && !stopped_) MakeLink(link);
  helpers_.Drop();
  FinishFolders();
  for (std::size_t i = 0; states_ && i < request_.entries.size(); ++i)
    if (chosen_[i].left > 0) states_->Set(i, EntryStates::Skipped);
  if (stopped_) result_.outcome = UnpackResult::Cancelled;
  return std::move(result_);
}

void UnpackRun::Take(const WantedEntry& wanted) {
  if (!wanted.entry) return Fail(wanted, Result::CannotRead);
  const ArchiveEntry& entry = *wanted.entry;
  // A file notices it while it is decoded.
  if (entry.kind != EntryKind::File && !operation_.progress->GoOn()) return Fail(wanted, Result::Aborted);
  if (entry.IsFolder()) return TakeFolder(wanted);
  if (Testing()) return Begin(std::make_shared<Job>(*this, wanted));
  if (const auto earlier = linkNamed_.extract(request_.NameInTarget(entry.name)))
    Note(std::exchange(links_[earlier.mapped()].wanted, {}), UnpackedEntry::Written);
  if (entry.kind == EntryKind::SymbolicLink) return TakeLink(wanted);
  const JobPtr job = Place(wanted);
  if (job) entry.kind == EntryKind::HardLink ? CopyInPlaceOfLink(job, entry.link) : Begin(job);
}

void UnpackRun::NoteFolders(std::span<const WantedEntry> wanted) {
  for (const WantedEntry& each : wanted)
    if (each.entry && !stopped_)
      stopped_ = !entryFolders_.Note(request_.NameInTarget(each.entry->name), KindOfTarget(*each.entry));
}

IoError UnpackRun::MakeFolders(const ArchiveEntry& entry, EntryTarget& target) {
  const IoError error =
      entryFolders_.Make(targets_, request_.NameInTarget(entry.name), KindOfTarget(entry), target);
  if (error == io::kAborted) stopped_ = true;
  return error;
}

void UnpackRun::CheckFoldersAgain() {
  entryFolders_.CheckAgain();
  last_ = {};
}

void UnpackRun::TakeFolder(const WantedEntry& wanted) {
  if (Testing() || !request_.withPaths) return Note(wanted, UnpackedEntry::Written);
  EntryTarget target;
  if (MakeFolders(*wanted.entry, target) != 0) return FailAt(target, wanted);
  if (Entry made; target.made && Stat(target.path, made) == 0)
    folders_.push_back({target.path, wanted.entry, made.volume, made.inode});
  Note(wanted, UnpackedEntry::Written, std::move(target.path));
}

// Links wait until all files are written, so that none is written through one.
void UnpackRun::TakeLink(const WantedEntry& wanted) {
  StringSink data(kLongestLinkText);
  if (const Result result = archive_.Extract(*wanted.entry, data); result != Result::Ok) {
    EndPending();
    return Fail(wanted, result, wanted.entry->name);
  }
  const std::string text = wanted.entry->link + data.text;
  if (request_.linksAsFiles) {
    if (const JobPtr job = Place(wanted)) CopyInPlaceOfLink(job, text);
    return;
  }
  linkNamed_[request_.NameInTarget(wanted.entry->name)] = links_.size();
  links_.push_back({wanted, text});
}

// Makes the folders above the target, and asks where its name is taken. Null: the entry was skipped or has
// failed, and that is noted.
UnpackRun::JobPtr UnpackRun::Place(const WantedEntry& wanted) {
  auto job = std::make_shared<Job>(*this, wanted);
  EntryTarget target;
  if (MakeFolders(*wanted.entry, target) != 0) return FailAt(target, wanted), nullptr;
  job->target = std::move(target.path);
  return (target.inNewFolder || AskWhereTaken(*job)) && Hold(job->target, job->held) ? job : nullptr;
}

bool UnpackRun::Hold(const std::string& target, HeldPath& held) {
  if (last_.Folder() && FolderOf(last_.Path()) == FolderOf(target))
    held = {target, last_.Folder()};
  else if (HoldTarget(operation_, target, held))
    stopped_ = true;
  last_ = held;
  return !stopped_;
}

bool UnpackRun::AskWhereTaken(Job& job) {
  Entry old;
  if (StatItself(job.target, job.old) != 0 || Stat(job.target, old) != 0) return true;
  const bool isArchive = old.volume == archiveFile_.volume && old.inode == archiveFile_.inode;
  const bool isProtected = old.attr & (attr::kReadOnly | attr::kHidden | attr::kSystem);
  job.replaces = (operation_.flags & overwrite::kAll) && old.IsPlainFile() && !isProtected && !isArchive;
  if (job.replaces) return true;
  EndPending();  // their errors come before this question
  if (stopped_) return false;
  return AskAboutTarget(job);
}

bool UnpackRun::AskAboutTarget(Job& job) {
  CheckFoldersAgain();
  const ArchiveEntry& entry = *job.wanted.entry;
  const TargetAnswer answer =
      CheckUnpackOverwrite(operation_, entry.AsFileData(), entry.exactTime.value_or(0), job.target,
                           request_.archive, request_.mayRename, job.old);
  job.replaces = answer == TargetAnswer::Replace;
  if (answer == TargetAnswer::New || answer == TargetAnswer::Replace) return true;
  if (answer == TargetAnswer::Stop) stopped_ = true;
  Note(job.wanted, UnpackedEntry::Skipped);
  return false;
}

bool UnpackRun::AskAgain(Job& job) {
  const bool own =
      std::ranges::find(result_.entries, job.target, &UnpackedEntry::path) != result_.entries.end();
  const std::uint32_t all = own ? 0 : operation_.flags & overwrite::kAll;
  operation_.flags &= ~all;
  const bool goesOn = AskAboutTarget(job);
  operation_.flags |= all;
  return goesOn;
}

// The copy comes from the archive, never from the disk.
void UnpackRun::CopyInPlaceOfLink(const JobPtr& job, std::string_view text) {
  job->data = contents_.Resolve(*job->wanted.entry, text);
  job->line = LinkLine(text);
  Begin(job);
}

void UnpackRun::Begin(const JobPtr& job) {
  pending_.push_back(job);
  if (sideBySide_) {
    together_.push_back(job);
    bytesTogether_ += SizeOf(job->wanted);
    if (together_.size() == kMostTogether || bytesTogether_ >= kBytesTogether) HandOver();
  }
  EndPending(sideBySide_ ? kMostPending : 0);
}

void UnpackRun::HandOver() {
  if (together_.empty()) return;
  const std::vector<std::weak_ptr<Job>> jobs(together_.begin(), together_.end());
  const ThreadPool::Ticket ticket = helpers_.Add([this, jobs] {
    for (const auto& each : jobs)
      if (const JobPtr job = each.lock()) Decode(*job);
  });
  for (const JobPtr& job : together_) job->ticket = ticket;
  together_.clear();
  bytesTogether_ = 0;
}

// On any thread.
void UnpackRun::Decode(Job& job) {
  job.begun = true;
  const ArchiveEntry& described = job.data ? *job.data : *job.wanted.entry;
  Result result = job.GoOn();
  if (result == Result::Ok && !Testing())
    result = job.file.Create(FolderOf(job.held.Reach()), described, request_.linksAsFiles);
  Sink& sink = Testing() ? static_cast<Sink&>(job) : job.file;
  if (result == Result::Ok) result = job.data ? archive_.Extract(*job.data, sink) : sink.Write(job.line);
  const Result finished = job.file.Unnamed().Contents().IsOpen() ? job.file.Finish(described) : Result::Ok;
  job.result = result == Result::Ok ? finished : result;
  job.ended = true;
  job.ended.notify_one();
}

void UnpackRun::EndPending(std::size_t keep) {
  if (keep == 0) HandOver();
  while (!pending_.empty() && (pending_.size() > keep || pending_.front()->ended)) {
    const JobPtr job = std::move(pending_.front());
    pending_.pop_front();
    if (!stopped_) End(*job);
  }
}

void UnpackRun::End(Job& job) {
  operation_.progress->Names(request_.archive, Testing() ? job.wanted.entry->name : job.target);
  operation_.FileBegins(SizeOf(job.wanted));
  if (states_) states_->Set(job.wanted.chosen, EntryStates::Running);
  job.shown = true;
  if (!job.ticket)
    Decode(job);
  else if (!job.begun)
    helpers_.Await(job.ticket);
  job.ended.wait(false);
  if (job.seeking) operation_.progress->Action(action_);

  NewFile& file = job.file.Unnamed();
  if (job.result != Result::Ok) {
    const bool kept = job.file.Written() > 0 && KeepsDamaged(archive_.Type(), job.result) &&
                      file.GiveName(job.held.Reach()) == 0;
    file.Discard();
    return Fail(job.wanted, job.result, job.target, kept);
  }
  if (Testing()) return Note(job.wanted, UnpackedEntry::Written);
  GiveName(
      job, [&](const std::string& reach) { return file.Replace(reach); },
      [&](const std::string& reach) { return file.GiveName(reach); });
  if (targetFolder_.volume == 0) (void)Stat(*request_.target, targetFolder_);
  if (Stops(operation_.FilesWritten(targetFolder_.volume, *request_.target, job.file.Written())))
    stopped_ = true;
}

// The name may have been taken since the question, mostly by an earlier entry, or the old file has changed:
// the user is asked again. "Overwrite all" spares what another program has saved meanwhile, not what this
// archive has brought.
void UnpackRun::GiveName(Job& job, const Naming& replace, const Naming& name) {
  for (HeldPath to = job.held;;) {
    const bool replaces = job.replaces;
    TargetPlace place{.action = TargetPlace::Replace, .old = job.old};
    // The user was asked about this file. A FUSE mount may still show its old size and date.
    if (!(operation_.flags & overwrite::kAll)) place.checkedMs = 0;
    const IoError error = replaces ? ChangeTarget(operation_, to, place, [&] { return replace(to.Reach()); })
                                   : name(to.Reach());
    if (!error) return Note(job.wanted, UnpackedEntry::Written, job.target);
    const std::string before = job.target;
    if (error == io::kBadName)
      job.target = std::string(FolderOf(before)) + PlainName(NameOf(before));
    else if (IsNameTaken(error) && !AskAgain(job))
      return;
    if (job.target == before && (!IsNameTaken(error) || (!replaces && !job.replaces))) break;
    if (!Hold(job.target, to)) return;
  }
  Fail(job.wanted, Result::CannotWrite, job.target);
}

void UnpackRun::MakeLink(const Link& link) {
  if (!operation_.progress->GoOn()) return Fail(link.wanted, Result::Aborted);
  const JobPtr job = Place(link.wanted);
  if (!job) return;
  // Made beside its place, so that it takes that in one step, and so that a volume without links shows now.
  const std::string beside = HiddenNameBeside(job->held.Reach());
  const IoError error = ::MakeLink(link.text, beside, TimeOf(*link.wanted.entry));
  if (error == io::kNotSupported) {
    CopyInPlaceOfLink(job, link.text);
    return EndPending();
  }
  if (error) return Fail(link.wanted, Result::CannotWrite, job->target);
  targets_.LinkMade();
  GiveName(
      *job, [&](const std::string& reach) { return Replace(beside, reach, true); },
      [&](const std::string& reach) { return Rename(beside, reach); });
  (void)Remove(beside);
}

// Last and deepest first: a mode may forbid writing, and every new entry changes the time.
void UnpackRun::FinishFolders() {
  constexpr std::uint32_t kInherited = 02000;
  std::ranges::stable_sort(folders_, std::greater(), [](const MadeFolder& made) { return made.path.size(); });
  for (const auto& [path, entry, volume, inode] : folders_) {
    // The path may lead to another folder by now, when the archive has replaced a link in it.
    Entry made;
    if (Stat(path, made) != 0 || made.volume != volume || made.inode != inode) continue;
    if (entry->attr & (attr::kHidden | attr::kSystem))
      (void)SetAttributes(path, entry->attr & ~attr::kReadOnly);
    (void)SetTime(path, TimeOf(*entry));
    // It was made with all rights that the umask leaves.
    if ((entry->mode & 0777) != 0) (void)SetMode(path, made.mode & ((entry->mode & 0777) | kInherited));
  }
}

void UnpackRun::Note(const WantedEntry& wanted, UnpackedEntry::State state, std::string path) {
  const bool written = state == UnpackedEntry::Written;
  result_.entries.push_back({wanted.entry ? wanted.entry->name : request_.entries[wanted.chosen].Name,
                             std::move(path), state, wanted.entry && wanted.entry->IsFolder()});
  operation_.FileEnds(SizeOf(wanted), written);
  Chosen& chosen = chosen_[wanted.chosen];
  chosen.whole &= written;
  if (--chosen.left == 0 && states_)
    states_->Set(wanted.chosen, chosen.whole ? EntryStates::Done : EntryStates::Skipped);
}

// Where the folders of the target cannot be made, or must not be entered.
void UnpackRun::FailAt(const EntryTarget& target, const WantedEntry& wanted) {
  EndPending();
  if (!target.told) return Fail(wanted, Result::CannotWrite, target.path);
  if (stopped_) return;
  Note(wanted, UnpackedEntry::Failed);
  result_.outcome = UnpackResult::Failed;
}

void UnpackRun::Fail(const WantedEntry& wanted, Result result, std::string_view target, bool kept) {
  if (stopped_) return;
  Note(wanted, UnpackedEntry::Failed);
  result_.outcome = UnpackResult::Failed;
  if (result == Result::Aborted) operation_.progress->Cancel();
  if (!operation_.GoOn()) {
    stopped_ = true;
    return;
  }
  CheckFoldersAgain();
  const std::string text = UnpackErrorText(result, target, request_.archive, kept);
  if (several_ && result == Result::CannotWrite) {
    stopped_ = !GoesOnWithout(text);
    return;
  }
  if (result != Result::Encrypted) operation_.host.Beep(BeepKind::Warning);
  const BoxText box{.text = text,
                    .caption = DisplayName(NameOf(request_.archive)),
                    .buttons = BoxButtons::OkCancel,
                    .icon = BoxIcon::Warning,
                    .defaultButton = CurrentSettings()->openPartial ? 1 : 2};
  if (operation_.host.Box(box) != kOk) stopped_ = true;
}

// A target that takes no file at all needs one answer, not one for each file.
bool UnpackRun::GoesOnWithout(const std::string& unwritten) {
  if (operation_.skipUnwritable) return true;
  enum { kSkipIt = buttons::SkipCancel::kSkip, kSkipAll = buttons::SkipCancel::kCancel + 1 };
  const int answer =
      AskUser(operation_.host, unwritten, LoadLangString(buttons::SkipCancel::kText) + ";" + SkipAllButton(),
              BeepKind::Warning);
  operation_.skipUnwritable = answer == kSkipAll;
  return answer == kSkipIt || answer == kSkipAll;
}

}  // namespace archives
