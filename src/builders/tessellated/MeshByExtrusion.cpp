// Meshes from profiles: the loops are checked and repaired, turned into polylines and extruded.
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/FallbackProfile.h"
#include "builders/tessellated/TessellatedShapeBuilder.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/nodes/GPolyMesh.h"

static char const A_SOURCE[] = "TessellatedShapeBuilder";

using Issue = MeshFromGeometryOperationIssue;

namespace {

// What is wrong is reported and listed, and the rest goes on.
class ProfilePolylines {
 public:
  void build(OwnerArr<CurveLoop> const& loops) {
    collectUsableLoops(loops);
    // From the last to the first: that is the order of the issues.
    for (size_t i = m_profiles.size(); i-- > 0;) repair(m_profiles[i]);
    for (Profile const& profile : m_profiles)
      if (profile.loop) addPolyline(*profile.loop);
  }

  bool hasUsableLoops() const { return !m_profiles.empty(); }
  Arr<double[3]> const& getPoints() const { return m_points; }
  Arr<Arr<int>> const& getPolylines() const { return m_polylines; }
  Arr<Issue::Enum>& getIssues() { return m_issues; }
  bool hasInvalidData() const { return m_hasInvalidData; }
  bool isTessellated() const { return m_isTessellated; }

 private:
  struct Profile {
    CurveLoop const* loop = nullptr;  // the caller's or the replacement; null: given up
    Owner<CurveLoop> replacement;
  };

  void recordInvalidData(Issue::Enum issue) {
    m_issues.append(issue);
    m_hasInvalidData = true;
  }

  // --- Loops

  void collectUsableLoops(OwnerArr<CurveLoop> const& loops) {
    bool areSomeEmpty = false, areSomeWithoutCurves = false;
    for (int i = 0; i < loops.size(); ++i) {
      CurveLoop const* const loop = loops[i];
      if (!loop) continue;
      if (loop->numCurves() == 0) {
        areSomeEmpty = true;
      } else if (!hasAnyCurve(*loop)) {
        areSomeWithoutCurves = true;
      } else {
        m_profiles.push_back({loop, nullptr});
        if (loop->hasPlane()) continue;
        A_WARN(5, "Interesting - non-planar profile loop");
        m_issues.append(Issue::NonPlanarProfileLoop);
      }
    }
    if (areSomeEmpty) {
      A_WARN(8, "Abused by bad arguments - empty loops");
      recordInvalidData(Issue::EmptyCurveLoopsInInput);
    }
    if (areSomeWithoutCurves) {
      A_WARN(8, "Abused by bad arguments - curve loops without any curves");
      recordInvalidData(Issue::CurveLoopsWithoutCurvesInInput);
    }
    if (m_profiles.empty()) {
      A_WARN(8, "Abused by bad arguments - where are the usable loops?");
      recordInvalidData(Issue::NoUsableCurveLoopsInInput);
    }
  }

  void repair(Profile& profile) {
    bool isContinuous, isOpen;
    if (profile.loop->computeContinuityAndClosure(&isContinuous, &isOpen)) {
      A_WARN(8, "Interesting - either utility failure or extremely weird curve loop");
      m_issues.append(Issue::InputCurveLoopProblemWithFallback);
      useFallback(profile);
    } else if (!isContinuous) {
      A_WARN(8, "Non continuous input curve loop - persevering with a not very meaningful fallback");
      m_issues.append(Issue::NonContinuousInputCurveLoop);
      useFallback(profile);
    } else if (profile.loop->isOpen() != isOpen) {
      A_WARN(8, "Input curve loop has wrong open flag - persevering");
      recordInvalidData(Issue::InputCurveLoopWrongOpenFlag);
      profile.replacement.reset(new CurveLoop(isOpen));
      for (Owner<GCurve> const& curve : profile.loop->getCurves()) profile.replacement->appendOwned(curve->copy());
      profile.loop = profile.replacement.get();
    }
  }

  void useFallback(Profile& profile) {
    recordInvalidData(Issue::InternalMissingError);
    bool areCurvesMissing;
    Err const err = makeFallbackPolylineLoop(*profile.loop, profile.replacement, areCurvesMissing);
    if (areCurvesMissing) m_issues.append(Issue::MissingCurvesInInputLoop);
    if (err) m_issues.append(Issue::InternalError);
    profile.loop = profile.replacement.get();
  }

  // --- Polylines

  int addPoint(double const* pnt) {
    m_points.append(pnt);
    return m_points.size() - 1;
  }

  // All curves are there: a loop that lacks some was replaced.
  void addPolyline(CurveLoop const& loop) {
    Arr<int>& polyline = m_polylines.extend();
    XYZ start;
    loop.first()->getEnd(0, start);
    polyline.append(addPoint(start));
    for (Owner<GCurve> const& curve : loop.getCurves()) addCurve(*curve, polyline);
  }

  void addCurve(GCurve const& curve, Arr<int>& polyline) {
    if (!curve.isBound()) return A_WARN(8, "And where is my bounded curve?");
    if (curve.curveType() != GCT_LINE) {
      m_isTessellated = true;
      Arr<double[3]> pnts;
      if (!tessellateCurve(&curve, TessellationTols(), /*params=*/nullptr, &pnts)) {
        for (int i = 1; i < pnts.size(); ++i) polyline.append(addPoint(pnts[i]));
        return;
      }
      A_WARN(8, "And where is my tesselation?");
      m_issues.append(Issue::InternalUtilityError);
    }
    XYZ end;
    curve.getEnd(1, end);
    polyline.append(addPoint(end));
  }

  std::vector<Profile> m_profiles;
  Arr<double[3]> m_points;
  Arr<Arr<int>> m_polylines;  // numbers of points
  Arr<Issue::Enum> m_issues;
  bool m_hasInvalidData = false;
  bool m_isTessellated = false;
};

}

Owner<MeshFromGeometryOperationResult> TessellatedShapeBuilder::createMeshByExtrusion_(OwnerArr<CurveLoop> const& loops,
                                                                                       XYZ const& extrusionDirection,
                                                                                       double extrusionDistance,
                                                                                       ElementId materialId) {
  Owner<MeshFromGeometryOperationResult> result(new MeshFromGeometryOperationResult);
  ProfilePolylines profiles;
  profiles.build(loops);
  bool hasInvalidData = profiles.hasInvalidData();
  Owner<GPolyMesh> mesh;
  if (profiles.hasUsableLoops()) {
    XYZ vector;
    if (!vecUnit(extrusionDirection, vector)) vector = vector * extrusionDistance;
    bool areWallsMissing;
    if (TessShapeFactory::extrudePolylinesIntoPolymesh(profiles.getPoints(), profiles.getPolylines(), vector, mesh,
                                                       materialId, &areWallsMissing)) {
      A_WARN(8, "Unexpected - validation should take care of it");
      hasInvalidData = true;
    }
    hasInvalidData |= areWallsMissing;
  }
  result->getIssues().swap(profiles.getIssues());
  result->set(hasInvalidData, profiles.isTessellated(), mesh);
  return result;
}
