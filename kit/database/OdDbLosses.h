// What a person is told of a drawing that doesn't arrive or isn't saved whole: one line for each
// kind of loss, with how often it occurred and, where they help, a few names.
//
//   losses.add("%n picture(|s) (is|are) missing", "\"a.jpg\"");
//   losses.messages();  // 5 pictures are missing: "a.jpg", "b.jpg", "c.jpg" and 1 more
#pragma once

#include <QMap>
#include <vector>

#include "kit/runtime/OdCounted.h"

class OdDbDatabase;

class OdDbLosses {
 public:
  // A kind that begins with "%n " gets the number there, with "%N " that of the different names,
  // and of "(one|many)" what fits. Others are told as they stand.
  void add(const OdString& kind, const OdString& name = {});
  std::vector<OdString> messages() const;
  void clear() { kinds_.clear(); }

 private:
  struct Kind {
    int times = 0;
    QMap<OdString, int> names;
  };
  QMap<OdString, Kind> kinds_;
};

// Its names are those of the classes.
constexpr char kOdDbWithoutPicture[] =
    "%n object(|s) of another program ha(s|ve) no picture and (is|are) NOT imported";

// Three of the names, "and 9 more".
OdString odDbSomeOf(const QStringList& names);

// "a.jpg", in quotes, for "C:\plans\a.jpg".
OdString odDbFileInWords(const OdString& path);

// What people call the entities with this name in DXF files, as the end of a kind above:
// "fill(|s)". Those that have no better name keep it.
OdString odDbWordsFor(const OdString& dxfName);

// A layer or an entity. Where a damaged file has neither, nothing of the drawing is left.
bool odDbHoldsAnything(const OdDbDatabase& drawing);
