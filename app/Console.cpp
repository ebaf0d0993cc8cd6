/*
 * Gathers messages, each once, and draws a progress line on standard error from a thread of its
 * own. beginWork starts that thread, and endWork or failWork has to join it before the next
 * beginWork, since assigning to a running std::thread ends the process. The mutex guards
 * progressText_ and stopped_ while the thread runs; percent_ is atomic instead.
 */
#include "app/Console.h"

#include <unistd.h>

#include <chrono>
#include <cstdio>

namespace {

void print(const QString& line) { fprintf(stderr, "%s\n", qUtf8Printable(line)); }

}  // namespace

void Console::handleUserMessage(const QString& message, bool) {
  // known_ outlives a piece of work, so a message told while opening isn't told again while
  // saving.
  if (known_.contains(message)) return;
  known_.insert(message);
  messages_.append(message);
  waiting_.append(message);
}

void Console::handleUserInfo(const QString& message, bool escape) {
  handleUserMessage(message, escape);
}

void Console::handleUserWarning(const QString& message, bool, bool escape) {
  handleUserMessage(message, escape);
}

void Console::setProgressText(const QString& text) {
  const std::lock_guard<std::mutex> lock(mutex_);
  progressText_ = text;
}

void Console::beginWork(const QString& title) {
  title_ = title;
  percent_ = -1;
  progressText_.clear();
  waiting_.clear();
  if (!isatty(STDERR_FILENO)) return;
  stopped_ = false;
  thread_ = std::thread(&Console::showProgress, this);
}

void Console::endWork() {
  stopProgress();
  constexpr int kMaxLines = 30;
  for (const QString& line : waiting_.mid(0, kMaxLines)) print(line);
  if (waiting_.size() > kMaxLines) {
    print(QString("and %L1 more messages; --json lists them").arg(waiting_.size() - kMaxLines));
  }
  waiting_.clear();
}

void Console::failWork(const QString& problem, const QString& reason) {
  stopProgress();
  // value() gives an empty string for index -1, so with nothing waiting the problem stands alone.
  const QString told = reason.isEmpty() ? waiting_.value(waiting_.size() - 1) : reason;
  waiting_.clear();
  print(told.isEmpty() ? problem : problem + ": " + told);
}

void Console::stopProgress() {
  if (!thread_.joinable()) return;
  {
    // Without the lock, the notice could fall between the thread's test of stopped_ and its sleep,
    // and be missed.
    const std::lock_guard<std::mutex> lock(mutex_);
    stopped_ = true;
  }
  stop_.notify_one();
  thread_.join();
}

void Console::showProgress() {
  using namespace std::chrono_literals;
  constexpr int kWidth = 24, kMark = 6;
  std::unique_lock<std::mutex> lock(mutex_);
  // Short work needs none.
  if (stop_.wait_for(lock, 400ms, [this] { return stopped_; })) return;
  for (int step = 0; !stopped_; ++step) {
    const int percent = percent_;
    QString bar(kWidth, ' ');
    if (percent >= 0) {
      bar.replace(0, kWidth * percent / 100, QString(kWidth * percent / 100, '='));
    } else {  // a mark that runs to and fro
      // way is 18 and at runs from 0 to 35: step 20 puts the mark at 36 - 20 = 16, on its way
      // back.
      const int way = kWidth - kMark, at = step % (2 * way);
      bar.replace(at < way ? at : 2 * way - at, kMark, QString(kMark, '='));
    }
    fprintf(stderr, "\r\x1b[K%s [%s] %s", qUtf8Printable(title_), qUtf8Printable(bar),
            qUtf8Printable(percent >= 0 ? QString("%1%").arg(percent) : progressText_));
    fflush(stderr);
    // Waiting releases the lock, which lets setProgressText in between two drawings.
    stop_.wait_for(lock, 100ms, [this] { return stopped_; });
  }
  fprintf(stderr, "\r\x1b[K");
}
