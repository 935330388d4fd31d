// What a copy of a geometry is to be like.
#pragma once

#include "basalt/Containers.h"
#include "history/GeomHistComputer.h"
#include "topology/copying/TagIdxPair.h"

class Face;
class GEdgeBase;
class GeomGenerator;
class Geometry;

// Nothing that it points to is owned.
class GeomCopyData : public GeomHistComputer {
 public:
  using FaceMap = crs::Map<Face const*, Face*>;
  using EdgeMap = crs::Map<GEdgeBase const*, GEdgeBase*>;  // edges and loops

  // The generator records the histories of the copies. Null: a verbatim copy that keeps all tags.
  explicit GeomCopyData(GeomGenerator* generator) : m_pGenerator(generator) {}

  GeomCopyData& unsetOnlyActive() { return setOnlyActive(false); }
  GeomCopyData& setExtraKey(int key);
  GeomCopyData& setSrc2CopyMaps(FaceMap* faces, EdgeMap* edges);
  GeomCopyData& setResultGeometry(Geometry* geometry);
  GeomCopyData& setDontTagTaglessGNodes();
  GeomCopyData& setIgnoreRegions();
  GeomCopyData& setFaceHistKey0(int key);
  GeomCopyData& setTag2TagMap(crs::Map<int, TagIdxPair> const* map);
  GeomCopyData& setIgnoreStyles();

  Err computeKeys(GeomHistType type, int sourceTag, Arr<int>* keys) const override;
  bool getDuplicateTags() const override { return !m_pGenerator; }
  // Reports settings that a verbatim copy ignores.
  void validateAndWarn() const;

  GeomGenerator* m_pGenerator;
  bool m_onlyActive = true;       // active faces and the edges of their loops
  int m_extraKey = -1;            // the third key of every history
  FaceMap* m_pFaceMap = nullptr;  // both receive each source with its copy
  EdgeMap* m_pEdgeMap = nullptr;
  Geometry* m_pResultGeometry = nullptr;  // null: a new one
  int m_dontTagTaglessGNodes = 0;         // 1: copies of nodes without a tag have none
  bool m_ignoreRegions = false;
  int m_faceHistKey0 = -1;                                   // the first key of face histories; -1: CopiedFace
  crs::Map<int, TagIdxPair> const* m_pTag2TagMap = nullptr;  // gives the second and third key by the source's tag
  bool m_ignoreStyles = false;

 private:
  friend Geometry;

  GeomCopyData& setOnlyActive(bool onlyActive);
};
