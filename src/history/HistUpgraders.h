// For the host: bringing the history keys of older documents to the present rules.
#pragma once

#include "history/GeomGenerator.h"

// Offers each edge key of a generator to `upgradeKeys` once. Changed keys replace entries that have them already; of two
// that become one, the first in the old order stays.
class EdgeHistUpgrader {
 public:
  explicit EdgeHistUpgrader(GeomGenerator* generator) : m_pGenerator(generator) {}
  void go();
  // For any change; lookups by tag no longer use the edges in the order of their tags.
  static crs::SlowCompactSet<EdgeHistEntry>* getEdgeHistEntrySetFW(GeomGenerator* generator);

 protected:
  ~EdgeHistUpgrader() = default;

 private:
  virtual bool upgradeKeys(int& type, int& key1, int& key2, int& key3) = 0;  // true: changed

  GeomGenerator* m_pGenerator;
};

// The same for faces.
class FaceHistUpgrader {
 public:
  explicit FaceHistUpgrader(GeomGenerator* generator) : m_pGenerator(generator) {}
  void go();
  static crs::SlowCompactSet<FaceHistEntry>* getFaceHistEntrySetFW(GeomGenerator* generator);

 protected:
  ~FaceHistUpgrader() = default;

 private:
  virtual bool upgradeKeys(int& type, int& key1, int& key2) = 0;

  GeomGenerator* m_pGenerator;
};

// The key to what only upgrades may change.
class GeomHistUpgraderAccess {
  friend GeomStepList;

  static void setVersion(GeomGenerator& generator, int version) { generator.setVersion({}, version); }
  static void swapFaceHists(GeomGenerator& generator, crs::SlowCompactSet<FaceHistEntry>& entries) {
    generator.swapFaceHists({}, entries);
  }
  static void swapEdgeHists(GeomGenerator& generator, crs::SlowCompactSet<EdgeHistEntry>& entries) {
    generator.swapEdgeHists({}, entries);
  }
};

// Runs on generators of old documents.
void onUpgradeGeomGenerator(void* generator);
