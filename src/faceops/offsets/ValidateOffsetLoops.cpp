#include "faceops/offsets/ValidateOffsetLoops.h"

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopComparison.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "FaceRegionUtil";

namespace {

class OffsetLoopsValidator {
 public:
  OffsetLoopsValidator(CurveLoop const& source, Surface const& plane, OwnerArr<CurveLoop>& offsets, int* status)
      : m_source(source), m_plane(plane), m_offsets(offsets), m_status(*status) {}

  Err run(bool enlarged, bool const* sourceIsCCW);

 private:
  Err removeLoopsThatCrossSource();
  Err findTestPoint();
  Err checkShrunkLoops();
  Err removeCrossingLoops();
  void removeNestedLoops();
  Err checkEnlargedLoops();
  Err findOuterLoop();
  Err removeLoopsNotWithinOuter();
  Err areInnerLoopsApart(bool* apart) const;
  void fixDirections(bool enlarged, bool const* sourceIsCCW);

  Err computePolygon(int i);
  bool isInside(int i, int j) const { return pntInsidePolygon(m_polygons[i][0], m_polygons[j]); }
  bool isAroundSource(int i) const { return pntInsidePolygon(m_testPoint, m_polygons[i]); }
  void remove(int i) {
    m_offsets.remove(i);
    if (i < m_polygons.size()) m_polygons.remove(i);
    m_isRepaired = true;
  }

  CurveLoop const& m_source;
  Surface const& m_plane;
  OwnerArr<CurveLoop>& m_offsets;
  int& m_status;
  Arr<Arr<double[2]>> m_polygons;  // of the offsets, in the parameters of the plane
  UV m_testPoint;                  // of the source loop
  bool m_isRepaired = false;
};

}

Err validateOffsetLoops(CurveLoop const* sourceLoop, bool enlarged, Surface const* plane, OwnerArr<CurveLoop>& offsets,
                        int* status, bool const* sourceIsCCW) {
  *status = OLS_UNKNOWN;
  if (!sourceLoop || !sourceLoop->first() || sourceLoop->isOpen() || !plane || plane->surfaceType() != SURF_TYPE_PLANE)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  return OffsetLoopsValidator(*sourceLoop, *plane, offsets, status).run(enlarged, sourceIsCCW);
}

Err OffsetLoopsValidator::run(bool enlarged, bool const* sourceIsCCW) {
  if (Err const err = removeLoopsThatCrossSource()) return err;
  if (m_offsets.empty()) {
    if (enlarged) A_WARN(8, "Outer offset cannot be empty");
    m_status = enlarged ? OLS_INVALID : m_isRepaired ? OLS_VALID : OLS_REPAIRED;
    return ERR_SUCCESS;
  }
  if (Err const err = findTestPoint()) return err;
  m_polygons.resize(m_offsets.size());
  if (Err const err = enlarged ? checkEnlargedLoops() : checkShrunkLoops()) return err;
  if (m_status == OLS_INVALID) return ERR_SUCCESS;
  fixDirections(enlarged, sourceIsCCW);
  m_status = m_isRepaired ? OLS_REPAIRED : OLS_VALID;
  return ERR_SUCCESS;
}

Err OffsetLoopsValidator::removeLoopsThatCrossSource() {
  bool hasNull = false;
  for (int i = m_offsets.size() - 1; i >= 0; --i) {
    if (m_offsets[i]) continue;
    m_offsets.remove(i);
    hasNull = true;
  }
  if (hasNull) A_WARN(8, "NULL loops were passed - survivable but irritating");
  for (int i = m_offsets.size() - 1; i >= 0; --i) {
    bool intersect = false;
    if (curveLoopsIntersect(m_source, *m_offsets[i], &intersect))
      return A_FAIL(ERR_FAILURE, 8, "Cannot check curve loop intersections");
    if (!intersect) continue;
    A_WARN(8, "One of the offset loops intersects the original loop");
    remove(i);
  }
  return ERR_SUCCESS;
}

Err OffsetLoopsValidator::findTestPoint() {
  XYZ start;
  m_source.first()->getEnd(0, start);
  double dist = 0;
  if (m_plane.projectPntToSurf(start, m_testPoint, &dist) || dist > TessEpsCntrl().getVertexEps())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Curve loop does not lie on the surface");
  return ERR_SUCCESS;
}

Err OffsetLoopsValidator::computePolygon(int i) {
  if (projectCurveLoopOntoSurface(&m_plane, m_offsets[i], /*dir=*/nullptr, TessEpsCntrl(), /*projectedLoop=*/nullptr,
                                  PTT_KEEP_PROJECTED, &m_polygons[i], /*closed=*/nullptr))
    return A_FAIL(ERR_FAILURE, 8, "Cannot find curve loop uv region");
  return ERR_SUCCESS;
}

// Loops that shrank

Err OffsetLoopsValidator::checkShrunkLoops() {
  for (int i = m_offsets.size() - 1; i >= 0; --i) {
    if (!m_offsets[i]->first()) {
      m_status = OLS_INVALID;
      return A_FAIL(ERR_FAILURE, 8, "Offset loop is mising a first curve");
    }
    if (Err const err = computePolygon(i)) return err;
    if (!isAroundSource(i)) continue;
    A_WARN(8, "Offset loops contain the original loop");
    remove(i);
  }
  if (Err const err = removeCrossingLoops()) return err;
  removeNestedLoops();
  return ERR_SUCCESS;
}

Err OffsetLoopsValidator::removeCrossingLoops() {
  for (int i = m_offsets.size() - 1; i > 0; --i) {
    for (int j = i - 1; j >= 0; --j) {
      bool intersect = false;
      if (curveLoopsIntersect(*m_offsets[i], *m_offsets[j], &intersect))
        return A_FAIL(ERR_FAILURE, 8, "Cannot check curve loop intersections");
      if (!intersect) continue;
      A_WARN(8, "One of the offset loops intersects another one");
      remove(i);
      break;
    }
  }
  return ERR_SUCCESS;
}

void OffsetLoopsValidator::removeNestedLoops() {
  Arr<bool> isNested(m_offsets.size());
  for (int i = m_offsets.size() - 1; i > 0; --i) {
    for (int j = i - 1; j >= 0 && !isNested[i]; --j) {
      if (isNested[j]) continue;
      isNested[i] = isInside(i, j);
      isNested[j] = !isNested[i] && isInside(j, i);
      if (isNested[i] || isNested[j]) A_WARN(8, "An offset loops is inside another offset ;oop");
    }
  }
  for (int i = m_offsets.size() - 1; i >= 0; --i)
    if (isNested[i]) remove(i);
}

// Loops that grew: one around the source, the others in gaps that closed

Err OffsetLoopsValidator::checkEnlargedLoops() {
  if (Err const err = findOuterLoop()) return err;
  if (m_status == OLS_INVALID) return ERR_SUCCESS;
  if (Err const err = removeLoopsNotWithinOuter()) return err;
  bool apart = true;
  if (Err const err = areInnerLoopsApart(&apart)) return err;
  while (!apart && m_offsets.size() > 1) remove(m_offsets.size() - 1);
  return ERR_SUCCESS;
}

// Moves it to the front.
Err OffsetLoopsValidator::findOuterLoop() {
  int outer = -1;
  for (int i = m_offsets.size() - 1; i >= 0; --i) {
    if (!m_offsets[i]->first()) {
      m_status = OLS_INVALID;
      return A_FAIL(ERR_SUCCESS, 8, "Offset loop is mising a first curve");
    }
    if (Err const err = computePolygon(i)) return err;
    if (!isAroundSource(i)) continue;
    if (outer >= 0) {
      A_WARN(8, "Multiple offset loops contain the original loop");
      remove(outer);
    }
    outer = i;
  }
  if (outer < 0) {
    m_status = OLS_INVALID;
    return A_FAIL(ERR_SUCCESS, 8, "Not a single offset loop contains the original loop");
  }
  m_offsets.insert(0, Owner<CurveLoop>(m_offsets.take(outer)));
  Arr<double[2]> polygon = std::move(m_polygons[outer]);
  m_polygons.remove(outer);
  m_polygons.insert(0, std::move(polygon));
  return ERR_SUCCESS;
}

Err OffsetLoopsValidator::removeLoopsNotWithinOuter() {
  for (int i = m_offsets.size() - 1; i > 0; --i) {
    bool intersect = false;
    if (curveLoopsIntersect(*m_offsets[0], *m_offsets[i], &intersect))
      return A_FAIL(ERR_FAILURE, 8, "Cannot check curve loop intersections");
    if (!intersect) continue;
    A_WARN(8, "One of the offset loops intersects the outer loop");
    remove(i);
  }
  for (int i = m_offsets.size() - 1; i > 0; --i) {
    if (isInside(i, 0)) continue;
    A_WARN(8, "An offset loops is outside of the outer offset ;oop");
    remove(i);
  }
  return ERR_SUCCESS;
}

Err OffsetLoopsValidator::areInnerLoopsApart(bool* apart) const {
  for (int i = m_offsets.size() - 1; i > 1; --i) {
    for (int j = i - 1; j > 0; --j) {
      bool intersect = false;
      if (curveLoopsIntersect(*m_offsets[i], *m_offsets[j], &intersect))
        return A_FAIL(ERR_FAILURE, 8, "Cannot check curve loop intersections");
      *apart = !intersect && !isInside(i, j) && !isInside(j, i);
      if (*apart) continue;
      return A_FAIL(ERR_SUCCESS, 8, "%s",
                    intersect ? "Non-outer offset loops do intersect" : "Non-outer offset loops are inside each other");
    }
  }
  return ERR_SUCCESS;
}

// Only holes of an enlarged loop run against the source.
void OffsetLoopsValidator::fixDirections(bool enlarged, bool const* sourceIsCCW) {
  XYZ normal;
  m_plane.evaluate(m_testPoint, nullptr, nullptr, nullptr, normal);
  bool const isCCW = sourceIsCCW ? *sourceIsCCW : m_source.isCCW(normal, TessEpsCntrl());
  for (int i = m_offsets.size() - 1; i >= 0; --i) {
    bool const shouldBeCCW = enlarged && i > 0 ? !isCCW : isCCW;
    if (m_offsets[i]->isCCW(normal, TessEpsCntrl()) == shouldBeCCW) continue;
    A_WARN(8, "Curve loop with wrong dircetion");
    m_offsets[i]->flip();
    m_isRepaired = true;
  }
}
