#include "topology/copying/GeomCopyData.h"

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"

static char const A_SOURCE[] = "GeomCopyData";

GeomCopyData& GeomCopyData::setOnlyActive(bool onlyActive) {
  m_onlyActive = onlyActive;
  return *this;
}

GeomCopyData& GeomCopyData::setExtraKey(int key) {
  m_extraKey = key;
  return *this;
}

GeomCopyData& GeomCopyData::setSrc2CopyMaps(FaceMap* faces, EdgeMap* edges) {
  m_pFaceMap = faces;
  m_pEdgeMap = edges;
  return *this;
}

GeomCopyData& GeomCopyData::setResultGeometry(Geometry* geometry) {
  m_pResultGeometry = geometry;
  return *this;
}

GeomCopyData& GeomCopyData::setDontTagTaglessGNodes() {
  m_dontTagTaglessGNodes = 1;
  return *this;
}

GeomCopyData& GeomCopyData::setIgnoreRegions() {
  m_ignoreRegions = true;
  return *this;
}

GeomCopyData& GeomCopyData::setFaceHistKey0(int key) {
  m_faceHistKey0 = key;
  return *this;
}

GeomCopyData& GeomCopyData::setTag2TagMap(crs::Map<int, TagIdxPair> const* map) {
  m_pTag2TagMap = map;
  return *this;
}

GeomCopyData& GeomCopyData::setIgnoreStyles() {
  m_ignoreStyles = true;
  return *this;
}

Err GeomCopyData::computeKeys(GeomHistType type, int sourceTag, Arr<int>* keys) const {
  if (!keys) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeomCopyData::computeKeys.");
  keys->clear();
  int firstKey = 0;
  switch (type) {
    case GHT_OTHER:
      firstKey = 1;
      break;
    case GHT_EDGE:
      firstKey = CopiedEdge;
      break;
    case GHT_FACE:
      firstKey = m_faceHistKey0 != -1 ? m_faceHistKey0 : int{CopiedFace};
      break;
    case GHT_GEOMETRY:
      firstKey = CopiedGeometryHE;
      break;
    default:
      return A_FAIL(ERR_FAILURE, 5, "Unexpected type in GeomCopyData::computeKeys.");
  }
  TagIdxPair source(sourceTag, m_extraKey);
  if (m_pTag2TagMap)
    if (auto const found = m_pTag2TagMap->find(sourceTag); found != m_pTag2TagMap->end()) source = found->second;
  for (int key : {firstKey, int{source.m_tag}, int{source.m_memberIdx}}) keys->append(key);
  return ERR_SUCCESS;
}

void GeomCopyData::validateAndWarn() const {
  if (!getDuplicateTags()) return;
  if (m_extraKey != -1 || m_faceHistKey0 != -1 || m_dontTagTaglessGNodes)
    A_WARN(8, "Verbatim copy requested - extra params will have no effect!");
}
