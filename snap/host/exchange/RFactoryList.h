#pragma once

#include <QList>
#include <QStringList>

// The registered factories of one kind.
template <class Factory>
class RFactoryList {
 public:
  void add(Factory* factory, bool append) {
    if (factory) factories_.insert(append ? factories_.size() : 0, factory);
  }
  void remove(Factory* factory) { factories_.removeAll(factory); }

  QStringList getFilterStrings() const {
    QStringList filters;
    for (Factory* factory : factories_) filters += factory->getFilterStrings();
    return filters;
  }

  // The first of those with the lowest priority number from 0 on, or null.
  template <class Priority>
  Factory* best(Priority priority) const {
    Factory* best = nullptr;
    int bestPriority = -1;
    for (Factory* factory : factories_) {
      const int p = priority(*factory);
      if (p >= 0 && (!best || p < bestPriority)) {
        best = factory;
        bestPriority = p;
      }
    }
    return best;
  }

 private:
  QList<Factory*> factories_;
};
