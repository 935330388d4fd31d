#include "builders/tessellated/FacePreparation.h"

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/LoopArrangement.h"
#include "gnodeutil/LinesAndPlanes.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "TessShapeUtils";

using IssueType = TessellatedBuildIssueType;

namespace {

// Cleans and examines one face. Each step answers whether the face may go on; if not, its status and an issue say why.
// Comparisons are written so that coordinates that are no numbers fail them.
class FacePreparer {
 public:
  FacePreparer(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData, int face,
               Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log)
      : m_mode(mode), m_faceSet(faceSet), m_faceData(faceData), m_face(face), m_counters(counters), m_log(log) {}

  bool prepare(bool& hasLoopData) {
    return cleanLoops(hasLoopData) && fitPlane() && keepsClearOfItself() && projectLoops() && arrangeLoops();
  }

 private:
  TessFaceDesc& getFace() const { return m_faceSet[m_face]; }
  TessFaceData& getData() const { return m_faceData[m_face]; }
  Arr<Arr<XYZ>>& getLoops() const { return getFace().getBoundaryFW(); }

  // --- Verdicts

  void record(IssueType::Enum type, std::initializer_list<int> values) const {
    recordBuildIssue(BuildIssueDetail(type, values), m_log, m_counters);
  }
  bool skip(IssueType::Enum type) const {
    record(type, {m_face});
    getFace().setStatus(TessFaceDesc::Skipped);
    return false;
  }
  bool refuse(IssueType::Enum type, std::initializer_list<int> values) const {
    record(type, values);
    getFace().setStatus(TessFaceDesc::MeshUnusable);
    clearFaceData(getData());
    return false;
  }
  bool acceptForMesh(IssueType::Enum type, std::initializer_list<int> values) const {
    record(type, values);
    getFace().setStatus(TessFaceDesc::GeomUnusable);
    return m_mode != TessShapeFactory::SOLIDS_ONLY;
  }

  // --- Loops in space

  bool cleanLoops(bool& hasLoopData) const {
    Arr<Arr<XYZ>>& loops = getLoops();
    if (loops.empty()) return skip(IssueType::EmptyFace);
    int kept = 0;
    for (int l = 0; l < loops.size(); ++l) {
      if (loops[l].empty()) {
        record(IssueType::EmptyLoop, {m_face, l});
        continue;
      }
      hasLoopData = true;
      if (loops[l].size() < 3) return refuse(IssueType::TooFewOriginalVertices, {m_face, l});
      if (!dropShortSegments(l) || !hasNoSpikes(l)) return false;
      if (kept != l) loops[kept].swap(loops[l]);
      ++kept;
    }
    loops.resize(kept);
    if (kept == 0) return skip(IssueType::LostAllLoops);
    getData().m_loops.resize(kept);
    for (TessLoopData& loop : getData().m_loops) loop.m_flag = TessLoopData::LOOP_KEPT;
    return true;
  }

  bool dropShortSegments(int l) const {
    Arr<XYZ>& loop = getLoops()[l];
    int const n = loop.size();
    int kept = 0;
    for (int i = 0; i < n; ++i) {
      double const length = vecDist(loop[i], loop[(i + 1) % n]);
      if (!(length >= 2 * m_vertexEps)) return refuse(IssueType::TooShortOriginalLoopMeshSegment, {m_face, l, i});
      if (m_mode != TessShapeFactory::MESH_ONLY && length < m_shortCurveTol) {
        if (!acceptForMesh(IssueType::TooShortOriginalLoopGeomSegment, {m_face, l, i})) return false;
        continue;
      }
      loop[kept++] = loop[i];
    }
    loop.resize(kept);
    return kept >= 3 || refuse(IssueType::LostTooManyLoopVertices, {m_face, l});
  }

  // A spike is a corner whose neighbours lie in almost the same direction.
  bool hasNoSpikes(int l) const {
    constexpr double GEOM_LIMIT = 0.9999969538258021;  // squared cosines: of 0.1 degree
    constexpr double MESH_LIMIT = 0.9999998476912901;  // of about 0.0224 degree
    if (m_mode == TessShapeFactory::MESH_ONLY) return true;
    Arr<XYZ> const& loop = getLoops()[l];
    int const n = loop.size();
    for (int i = 0; i < n; ++i) {
      int const corner = (i + n - 1) % n;
      XYZ const toPrevious = loop[(corner + n - 1) % n] - loop[corner], toNext = loop[i] - loop[corner];
      double const previousSqr = vecDot(toPrevious, toPrevious), nextSqr = vecDot(toNext, toNext);
      if (previousSqr < DOUBLE_EPS * DOUBLE_EPS || nextSqr < DOUBLE_EPS * DOUBLE_EPS) continue;
      double const product = vecDot(toPrevious, toNext);
      double const cosineSqr = product * product / (previousSqr * nextSqr);
      if (cosineSqr < GEOM_LIMIT || product <= 0) continue;
      if (!(cosineSqr < MESH_LIMIT)) return refuse(IssueType::OriginalLoopMeshAcuteAngle, {m_face, l, corner});
      if (!acceptForMesh(IssueType::OriginalLoopGeomAcuteAngle, {m_face, l, corner})) return false;
    }
    return true;
  }

  // A bent face keeps the plane, which shows how it is bent.
  bool fitPlane() const {
    Arr<Arr<XYZ>> const& loops = getLoops();
    Arr<XYZ> allPoints;
    if (loops.size() > 1)
      for (Arr<XYZ> const& loop : loops) allPoints.appendAll(loop);
    getData().m_plane.reset(new Plane);
    double deviation = 0;
    if (mock_computeBestFitPlane(loops.size() > 1 ? allPoints : loops[0], getData().m_plane.get(), &deviation))
      record(IssueType::NonPlanarFace, {m_face});
    else if (!(deviation <= m_vertexEps))
      record(IssueType::OriginalPointsTooFarFromTheirPlane, {m_face});
    else
      return true;
    getFace().setStatus(TessFaceDesc::MeshUnusable);
    return false;
  }

  bool keepsClearOfItself() const {
    double const threshold = 0.5 * m_vertexEps;
    for (int l = 0; l < getLoops().size(); ++l) {
      double distance;
      int i, k;
      if (getPolylineProximity(getLoops()[l], distance, &threshold, i, k, m_mode == TessShapeFactory::MESH_ONLY))
        return refuse(IssueType::InternalError, {m_face, l});
      if (!(distance >= m_vertexEps + DOUBLE_EPS))
        return refuse(IssueType::TooSmallVertexSegementDistInOriginalLoop, {m_face, l, i, k});
    }
    return true;
  }

  // --- Loops in the plane

  bool projectLoops() const {
    Arr<Arr<XYZ>> const& loops = getLoops();
    TessFaceData& data = getData();
    for (int l = 0; l < loops.size(); ++l) {
      Arr<UV>& projected = data.m_loops[l].m_projected;
      double(&box)[4] = data.m_loops[l].m_box;
      box[0] = box[1] = UNSET_DOUBLE;
      box[2] = box[3] = -UNSET_DOUBLE;
      projected.reserve(loops[l].size());
      for (XYZ const& pnt : loops[l]) {
        UV uv;
        if (data.m_plane->projectPntToSurf(pnt, uv)) {
          A_WARN(8, "A completely unexpected failure");
          uv = UV(0, 0);
        }
        projected.append(uv);
        for (int i = 0; i < 2; ++i) {
          box[i] = std::min(box[i], uv[i]);
          box[i + 2] = std::max(box[i + 2], uv[i]);
        }
      }
      // Triangles can't: their corners are clear of the opposite sides.
      if (projected.size() > 3 && polygonSelfIntersects(projected))
        return refuse(IssueType::LoopOnBestFitSelfIntersects, {m_face, l});
    }
    return true;
  }

  // Faces that are split off go to the end of the set, complete.
  bool arrangeLoops() const {
    bool failed = false;
    if (getLoops().size() > 1) (void)arrangeFaceLoops(m_mode, m_faceSet, m_faceData, m_face, failed, m_counters, m_log);
    return !failed;
  }

  TessShapeFactory::Mode const m_mode;
  Arr<TessFaceDesc>& m_faceSet;
  Arr<TessFaceData>& m_faceData;
  int const m_face;
  Arr<TessellatedBuildIssue>* const m_counters;
  ShellBuildLog* const m_log;
  double const m_vertexEps = TessEpsCntrl().getVertexEps();
  double const m_shortCurveTol = TessEpsCntrl().getShortCurveTol();
};

}

Err prepareFaceLoops(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                     FaceSetStatus& setStatus, bool& hasLoopData, Arr<TessellatedBuildIssue>* counters,
                     ShellBuildLog* log) {
  setStatus = FSS_NOTHING;
  hasLoopData = false;
  faceData = Arr<TessFaceData>(faceSet.size());
  for (int f = faceSet.size(); f-- > 0;) {
    bool const isUsable = FacePreparer(mode, faceSet, faceData, f, counters, log).prepare(hasLoopData);
    TessFaceDesc::TestFaceStatus const status = faceSet[f].getStatus();
    if (!isUsable) {
      if (mode == TessShapeFactory::SOLIDS_ONLY && status != TessFaceDesc::Skipped) return ERR_CANCELLED;
      continue;
    }
    if (status == TessFaceDesc::GeomUnusable)
      setStatus = FSS_MESH_ONLY;
    else if (setStatus == FSS_NOTHING)
      setStatus = FSS_GEOMETRY;
  }
  return ERR_SUCCESS;
}

Err getPolylineProximity(Arr<XYZ> const& points, double& smallestDistance, double const* threshold, int& i, int& k,
                         bool useMeshTolerance) {
  smallestDistance = UNSET_DOUBLE;
  i = k = 0;
  int const n = points.size();
  if (n < 3 || (threshold && *threshold < 0)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  TessEpsCntrl const tols;
  double const shortestSegment = useMeshTolerance ? 2 * tols.getVertexEps() : tols.getShortCurveTol();
  double const limit = threshold ? *threshold * *threshold : DOUBLE_EPS * DOUBLE_EPS;

  double smallestSqr = UNSET_DOUBLE;
  for (int s = 0; s < n && smallestSqr >= limit; ++s) {
    XYZ const &start = points[s], &end = points[(s + 1) % n];
    double const length = vecDist(start, end);
    if (!(length >= shortestSegment)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "A too short segment in a polyline");
    XYZ const dir = (end - start) * (1 / length);
    for (int offset = 2; offset < n && smallestSqr >= limit; ++offset) {
      int const p = (s + offset) % n;
      XYZ const fromStart = points[p] - start, fromEnd = points[p] - end;
      double distSqr;
      if (vecDot(fromStart, dir) < DOUBLE_EPS) {
        distSqr = vecDot(fromStart, fromStart);
      } else if (vecDot(fromEnd, dir) > -DOUBLE_EPS) {
        distSqr = vecDot(fromEnd, fromEnd);
      } else {
        XYZ const height = fromStart - vecDot(fromStart, dir) * dir;
        distSqr = vecDot(height, height);
      }
      if (!(distSqr < smallestSqr)) continue;
      smallestSqr = distSqr;
      i = s;
      k = p;
    }
  }
  smallestDistance = guardedSqrt(smallestSqr);
  return ERR_SUCCESS;
}

// --- Orientation

static void reversePlane(TessFaceData& data) {
  data.m_plane->setVecs(data.m_plane->getXDir(), -data.m_plane->getYDir(), nullptr, nullptr);
  for (TessLoopData& loop : data.m_loops)
    for (UV& uv : loop.m_projected) uv.v = -uv.v;
}

// The parameters of the plane see a loop as its normal does. False: a loop encloses nothing.
static bool orientLoops(TessFaceData& data, int face, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  for (int l = 0; l < data.m_loops.size(); ++l) {
    if (data.m_loops[l].m_flag == TessLoopData::LOOP_DROPPED) continue;
    bool isDegenerate = false;
    bool const isClockwise = isPolygonClockwise(data.m_loops[l].m_projected, &isDegenerate);
    if (isDegenerate) {
      recordBuildIssue(BuildIssueDetail(IssueType::DegenOriginalLoop, {face, l}), log, counters);
      return false;
    }
    if (l == 0 && isClockwise) reversePlane(data);
    if (l > 0 && !isClockwise) {
      recordBuildIssue(BuildIssueDetail(IssueType::InconsistentInnerOuterOriginalLoopCCW, {face, l}), log, counters);
      data.m_loops[l].m_flag = TessLoopData::LOOP_REVERSED;
    }
  }
  return true;
}

Err orientFaceLoops(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                    FaceSetStatus& setStatus, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  setStatus = FSS_NOTHING;
  if (faceSet.size() != faceData.size()) {
    recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {}), log, counters);
    return A_FAIL(ERR_FAILURE, 8, "InternalError - Out of synch - should not be the case");
  }
  for (int f = faceSet.size(); f-- > 0;) {
    TessFaceDesc& face = faceSet[f];
    TessFaceData& data = faceData[f];
    if (face.getStatus() == TessFaceDesc::Skipped || face.getStatus() == TessFaceDesc::MeshUnusable) continue;
    if (!data.m_plane || data.m_loops.empty()) {
      recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {f}), log, counters);
      return data.m_plane ? A_FAIL(ERR_FAILURE, 8, "InternalError - badly prepared data")
                          : A_FAIL(ERR_FAILURE, 8, "InternalError - Data inconsistency");
    }
    if (!orientLoops(data, f, counters, log)) {
      if (mode == TessShapeFactory::SOLIDS_ONLY) return ERR_CANCELLED;
      face.setStatus(TessFaceDesc::MeshUnusable);
      clearFaceData(data);
      continue;
    }
    if (setStatus < 2) setStatus = face.getStatus() == TessFaceDesc::GeomUnusable ? FSS_MESH_ONLY : FSS_GEOMETRY;
  }
  return ERR_SUCCESS;
}
