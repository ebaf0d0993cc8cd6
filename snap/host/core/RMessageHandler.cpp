#include "host/core/RMessageHandler.h"

namespace {
RMainWindow* mainWindow = nullptr;
}

RMainWindow::RMainWindow() { mainWindow = this; }

RMainWindow::~RMainWindow() {
  if (mainWindow == this) mainWindow = nullptr;
}

RMainWindow* RMainWindow::getMainWindow() { return mainWindow; }
