// The options of plane cuts.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

// Hosts know the accessors by these names, two misspelt ones among them.
//
// With the defaults the first cut of a process warns that HandleEdgeInCutPlane needs UseVertexTol, and takes it for set:
// setUseVertexTol(true) cuts the same without the warning.
class CutWithPlaneOptions {
 public:
  int getExtraKey() const { return m_extraKey; }
  bool getReturnInactiveCutFace() const { return m_returnInactiveCutFace; }
  bool getNoGeomGenerator() const { return m_noGeomGenerator; }
  bool getFixCutFaceDegenercies() const { return m_fixCutFaceDegeneracies; }
  bool getUseVertexTol() const { return m_useVertexTol; }
  bool getWantASolid() const { return m_wantASolid; }
  bool getTryToFindCoincidentEndPntForStartPnt() const { return m_tryToFindCoincidentEndPntForStartPnt; }
  bool getHandleFaceRegionFailure() const { return m_handleFaceRegionFailure; }
  bool getHandleEdgeInCutPlane() const { return m_handleEdgeInCutPlane; }
  bool getFixDefectForOutputIsFullyInside() const { return m_fixDefectForOutputIsFullyInside; }
  bool getCreateNewFaceHistories() const { return m_createNewFaceHistories; }
  bool getCutPlaneEdgesForTwoSidedFace() const { return m_cutPlaneEdgesForTwoSidedFace; }
  bool getCreateOnlyCutFace() const { return m_createOnlyCutFace; }

  // Each returns the object, so that calls chain.
  using Self = CutWithPlaneOptions;
  Self& setExtraKey(int key) { return set(m_extraKey, key); }
  Self& setReturnInactiveCutFace(bool v) { return set(m_returnInactiveCutFace, v); }
  Self& setNoGeomGenerator(bool v) { return set(m_noGeomGenerator, v); }
  Self& setFixCutFaceDegeneracies(bool v) { return set(m_fixCutFaceDegeneracies, v); }
  Self& setUseVertexTol(bool v) { return set(m_useVertexTol, v); }
  Self& setWantASolid(bool v) { return set(m_wantASolid, v); }
  Self& setTryToFindCoincidentEndPntForSthartPnt(bool v) { return set(m_tryToFindCoincidentEndPntForStartPnt, v); }
  Self& setHandleFaceRegionFailure(bool v) { return set(m_handleFaceRegionFailure, v); }
  Self& setHandleEdgeInCutPlane(bool v) { return set(m_handleEdgeInCutPlane, v); }
  Self& setFixDefectForOutputIsFullyInside(bool v) { return set(m_fixDefectForOutputIsFullyInside, v); }
  Self& setCreateNewFaceHistories(bool v) { return set(m_createNewFaceHistories, v); }
  Self& setCutPlaneEdgesForTwoSidedFace(bool v) { return set(m_cutPlaneEdgesForTwoSidedFace, v); }
  Self& setCreateOnlyCutFace(bool v) { return set(m_createOnlyCutFace, v); }

 private:
  template <class T>
  Self& set(T& member, T value) {
    member = value;
    return *this;
  }

  int m_extraKey = -1;  // ends every history key of the cut
  // The caller gets the cut face also when nothing closes it, and it is repaired all the same.
  bool m_returnInactiveCutFace = false;
  // The result has no generator: tags are copied, no keys are given. Otherwise the cut, const or not, writes to the
  // generator of the body, so that no other thread may use it at the time.
  bool m_noGeomGenerator = false;
  // Repair a cut face whose loops were ambiguous or run back on themselves.
  bool m_fixCutFaceDegeneracies = false;
  // Points lie on the plane within the vertex tolerance, not only to rounding.
  bool m_useVertexTol = false;
  // Read by cutWithPlaneInPlace alone: without it the cut face is removed.
  bool m_wantASolid = true;
  // A curve that can't be traced may shrink to a point.
  bool m_tryToFindCoincidentEndPntForStartPnt = true;
  // A face fails with its regions.
  bool m_handleFaceRegionFailure = true;
  // Edges that lie in the plane may bound the cut face, which is validated.
  bool m_handleEdgeInCutPlane = true;
  // A failed cut doesn't claim that the whole body lies inside.
  bool m_fixDefectForOutputIsFullyInside = true;
  // Keys of their own for the cut face and the copies of faces.
  bool m_createNewFaceHistories = false;
  // The section of two-sided faces bounds the cut face too.
  bool m_cutPlaneEdgesForTwoSidedFace = false;
  // The kept faces become inactive.
  bool m_createOnlyCutFace = false;
};

// Whether edges that lie in the plane get their own treatment: the option, unless a debug mode overrules it.
bool edgesInCutPlaneAreHandled(CutWithPlaneOptions const& options);

namespace DebugModes {

extern DebugMode const KVE_DISABLECUTWITHPLANEFIX2;  // the cut of single faces leaves these edges alone
extern DebugMode const KVE_DISABLECUTWITHPLANEFIX3;
extern DebugMode const KVE_ENABLECUTWITHPLANEFIX4;

}
