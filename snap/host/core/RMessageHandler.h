// Where an import or export reports to.
#pragma once

#include <QString>

// Texts for the user. escape: the text is plain and must be escaped where markup is shown;
// messageBox: the user has to confirm it.
class RMessageHandler {
 public:
  virtual ~RMessageHandler() = default;
  virtual void handleUserMessage(const QString& message, bool escape = true) = 0;
  virtual void handleUserInfo(const QString& message, bool escape = true) = 0;
  virtual void handleUserWarning(const QString& message, bool messageBox = false,
                                 bool escape = true) = 0;
};

class RProgressHandler {
 public:
  virtual ~RProgressHandler() = default;
  // Percent, or -1 while the end isn't known.
  virtual void setProgress(int percent) = 0;
  virtual void setProgressText(const QString& text) = 0;
  virtual void setProgressEnd() = 0;
};

// The main window takes messages that belong to no running import. A program may have none.
class RMainWindow : public RMessageHandler {
 public:
  RMainWindow();
  ~RMainWindow() override;
  RMainWindow(const RMainWindow&) = delete;
  RMainWindow& operator=(const RMainWindow&) = delete;
  static RMainWindow* getMainWindow();
};
