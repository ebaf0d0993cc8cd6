#pragma once

#include <QSet>
#include <QStringList>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "host/core/RMessageHandler.h"

// Standard error: messages, and on a terminal a line that shows long work going on.
class Console : public RMainWindow, public RProgressHandler {
 public:
  ~Console() override { stopProgress(); }

  void handleUserMessage(const QString& message, bool escape) override;
  void handleUserInfo(const QString& message, bool escape) override;
  void handleUserWarning(const QString& message, bool messageBox, bool escape) override;
  const QStringList& getMessages() const { return messages_; }  // each once

  void setProgress(int percent) override { percent_ = percent; }
  void setProgressText(const QString& text) override;
  void setProgressEnd() override { percent_ = -1; }  // what follows takes as long as it takes

  // Between these, messages wait. They are printed at the end unless the work has failed: then one
  // line says so, with the last of them where no reason is given.
  void beginWork(const QString& title);
  void endWork();
  void failWork(const QString& problem, const QString& reason = {});

 private:
  void showProgress();
  void stopProgress();

  QStringList messages_, waiting_;
  QSet<QString> known_;
  QString title_;
  std::thread thread_;
  std::mutex mutex_;
  std::condition_variable stop_;
  bool stopped_ = true;
  QString progressText_;
  std::atomic<int> percent_{-1};
};
