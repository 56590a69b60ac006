#include "archives/zip/zip_verifying.h"

#include <atomic>
#include <vector>

#include "archives/archive.h"
#include "archives/pack/deflate.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace archives {
namespace {

// Keeps nothing; all helpers move one bar.
class CountingSink : public Sink {
 public:
  CountingSink(Progress& progress, std::atomic<std::int64_t>& done) : progress_(progress), done_(done) {}
  Result Write(std::string_view bytes) override {
    progress_.BeginFile(done_ += bytes.size(), 0);
    return progress_.GoOn() ? Result::Ok : Result::Aborted;
  }

 private:
  Progress& progress_;
  std::atomic<std::int64_t>& done_;
};

Result TestSideBySide(Archive& archive, const std::vector<ArchiveEntry>& entries, Progress& progress) {
  std::atomic<std::size_t> next = 0;
  std::atomic<std::int64_t> done = 0;
  std::atomic<Result> verdict = Result::Ok;
  const auto help = [&] {
    CountingSink sink(progress, done);
    for (std::size_t i; verdict == Result::Ok && (i = next++) < entries.size();) {
      const Result result = archive.Extract(entries[i], sink);
      if (result != Result::Ok && (result != Result::Aborted || verdict == Result::Ok)) verdict = result;
    }
  };
  const std::size_t helpers = archive.SideBySide() ? std::min<std::size_t>(CoreCount(), entries.size()) : 1;
  ThreadPool pool(helpers);
  for (std::size_t i = 1; i < helpers; ++i) pool.Add(help);
  help();
  pool.Drop();
  return verdict;
}

}  // namespace

PackError VerifyZipArchive(std::string_view path, const std::unordered_set<std::int64_t>& locators,
                           const std::string& password, Progress& progress) {
  progress.Action(LoadLangString(text::kVerifyAction));
  const auto archive = OpenArchive(path, {.type = kZip});
  if (!archive) return pack::kVerifyFailed;
  archive->SetPassword(password);
  std::vector<ArchiveEntry> entries;
  std::int64_t total = 0;
  ArchiveEntry entry;
  Step step;
  while ((step = archive->Next(entry)) == Step::Entry) {
    if (!locators.contains(entry.locator)) continue;
    total += entry.size;
    entries.push_back(std::move(entry));
  }
  if (step != Step::Ended || entries.size() != locators.size()) return pack::kVerifyFailed;
  progress.Total(total);
  const Result result = TestSideBySide(*archive, entries, progress);
  return result == Result::Ok ? 0 : result == Result::Aborted ? pack::kVerifyAborted : pack::kVerifyFailed;
}

}  // namespace archives
