// Imports small drawings that a test writes itself.
#pragma once

#include <gtest/gtest.h>

#include <QStringList>
#include <QTemporaryDir>
#include <stdexcept>

#include "host/core/RMessageHandler.h"
#include "host/document/RDocument.h"
#include "host/document/REntity.h"

struct Messages : RMessageHandler {
  QStringList texts;
  void handleUserMessage(const QString& text, bool) override { texts << text; }
  void handleUserInfo(const QString& text, bool) override { texts << text; }
  void handleUserWarning(const QString& text, bool, bool) override { texts << text; }
};

struct Imported {
  RDocument document;
  Messages messages;
  bool ok = false;

  explicit Imported(const QString& path);
  // A DXF file of these sections, without the "EOF": "0 SECTION 2 ENTITIES …", group code and value
  // parted by a blank and pairs by line breaks.
  static QSharedPointer<Imported> dxf(const QString& pairs);

  // The entities of this kind in a block, by default the model space.
  template <class Entity>
  QList<const Entity*> all(const QString& block = "*Model_Space") const {
    QList<const Entity*> found;
    for (RObject::Id id : document.queryBlockEntities(document.getBlockId(block)))
      if (auto* e = dynamic_cast<const Entity*>(document.queryEntityDirect(id))) found << e;
    return found;
  }
  // The only one; the test fails where there is none, or more.
  template <class Entity>
  const Entity& only(const QString& block = "*Model_Space") const {
    const QList<const Entity*> found = all<Entity>(block);
    if (found.size() != 1) throw std::runtime_error("entities: " + std::to_string(found.size()));
    return *found[0];
  }
};

inline void expectPoint(const RVector& v, double x, double y, double z = 0) {
  EXPECT_NEAR(v.x, x, 1e-9);
  EXPECT_NEAR(v.y, y, 1e-9);
  EXPECT_NEAR(v.z, z, 1e-9);
}
