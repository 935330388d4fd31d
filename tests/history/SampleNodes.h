// Bodies without geometry, and the host's part in a generator's life.
#pragma once

#include <vector>

#include "history/HistUpgraders.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// The host's steps, which alone give generators their ids and versions.
class GeomStepList {
 public:
  static void setId(GeomGenerator& generator, int id) { generator.setId({}, id); }
  static void setVersion(GeomGenerator& generator, int version) {
    GeomHistUpgraderAccess::setVersion(generator, version);
  }
  static void swapEdgeHists(GeomGenerator& generator, crs::SlowCompactSet<EdgeHistEntry>& entries) {
    GeomHistUpgraderAccess::swapEdgeHists(generator, entries);
  }
};

struct CountingWatcher : GNodeWatcher {
  void beforeChange(GNode const&) override { ++m_count; }
  int m_count = 0;
};

struct SampleFace : Face {
  explicit SampleFace(int tag = -1) { setTag(tag); }
};

struct SampleBody : Geometry {
  SampleBody() : Geometry(TessEpsCntrl()) {}

  // A face with one loop of such edges.
  GFace* addFace(int tag, std::vector<int> const& edgeTags) {
    auto* const face = new SampleFace(tag);
    acquireFace(face);
    auto* const loop = new EdgeLoop(face);
    face->m_pFirstLoop = loop;
    for (int edgeTag : edgeTags) {
      auto* const edge = new Edge;
      acquireEdge(edge);
      edge->setTag(edgeTag);
      edge->setFace(0, face);
      loop->append(edge, /*updateEnvelopes=*/false);
    }
    return face;
  }
};
