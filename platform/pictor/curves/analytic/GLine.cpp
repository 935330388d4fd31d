/*
 * Represents a line by an origin and a unit direction, so that the raw parameter is the signed
 * distance from the origin. Setting the ends puts the origin at the first one and the bounds at 0
 * and the length; flip and transform later adapt the bounds to the new direction. Evaluation,
 * projection, length and boxes all rely on the direction being a unit vector.
 */
#include "pictor/curves/analytic/GLine.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "basalt/Vectors.h"

A_CLASS(GLine, ADDTable{alignof(GLine), 0, {A_FIELD(GLine, m_origin), A_FIELD(GLine, m_dir)}})

GLine::GLine(int tag) : GCurve(tag) {}

GLine::GLine(double const* p0, double const* p1, int tag) : GCurve(tag) { (void)setEnds(p0, p1); }

GLine::GLine(XYZ const pnts[2], int tag) : GLine(pnts[0], pnts[1], tag) {}

// When bounded, q is the second end, otherwise a direction whose length is dropped. Refused input
// goes unreported and leaves the defaults.
GLine::GLine(bool bounded, double const* p, double const* q, int tag) : GCurve(tag) {
  if (bounded) {
    (void)setEnds(p, q);
  } else {
    setOrigin(p);
    (void)changeVec(q);
  }
}

void GLine::setOrigin(double const* origin) {
  if (origin && XYZ(origin).isFinite()) std::copy_n(origin, 3, m_origin);
}

Err GLine::changeVec(double const* dir) {
  if (!dir || !XYZ(dir).isFinite()) return ERR_BAD_ARGUMENTS;
  return vecUnit(dir, m_dir);
}

// Both points are checked before anything is written, so bad ones leave the line as it was. From
// (1, 0, 0) to (4, 4, 0) the direction becomes (0.6, 0.8, 0) and the bounds 0 to 5.
Err GLine::setEnds(double const* p0, double const* p1) {
  if (!p0 || !p1 || !XYZ(p0).isFinite() || !XYZ(p1).isFinite()) return ERR_BAD_ARGUMENTS;
  double span[3], length = 0;
  vecSub(p1, p0, span);
  std::copy_n(p0, 3, m_origin);
  (void)vecUnit(span, m_dir, &length);  // equal points keep the former direction and the length 0
  boundCurve(0, length);
  return ERR_SUCCESS;
}

// The opposite end is read first, because setEnds overwrites origin and bounds. Parameters then
// restart at 0, whatever the bounds were.
Err GLine::setEnd(int end, double const* p) {
  double other[3];
  getEnd(end == 0, other);
  return end ? setEnds(other, p) : setEnds(p, other);
}

// Measures to the endless line, whatever the bounds.
double GLine::pntLineDist(double const* pnt) const { return linePntDist(pnt, m_origin, m_dir); }

// Takes over geometry and bounds but not the tag.
void GLine::assign(GLine const& other) {
  std::copy_n(other.m_origin, 3, m_origin);
  std::copy_n(other.m_dir, 3, m_dir);
  std::copy_n(other.m_params, 2, m_params);
  m_bound = other.m_bound;
}

Owner<GLine> GLine::copy() const { return Owner<GLine>(copyVirtual()); }

GLine* GLine::copyVirtual() const { return new GLine(*this); }

int GLine::curveType() const { return GCT_LINE; }

bool GLine::isParamCyclic(double* period) const {
  if (period) *period = 0;
  return false;
}

void GLine::evaluate(bool normalized, double t, double* P, double* D1, double* D2, double* unitTangent) const {
  double const scale = toRawParam(normalized, &t);
  if (P) vecLinCom(1, m_origin, t, m_dir, P);
  if (D1) vecScale(m_dir, scale, D1);
  if (D2) vecZero(D2);
  if (unitTangent) std::copy_n(m_dir, 3, unitTangent);
}

Err GLine::evaluateThirdDerivative(bool, double t, double* d3) const {
  if (!d3 || !std::isfinite(t)) return ERR_BAD_ARGUMENTS;
  vecZero(d3);
  return ERR_SUCCESS;
}

double GLine::getDerivBound(int order) const { return order == 1 ? 1 : 0; }

Err GLine::projectPoint(double const* pnt, double* foot, double* t, bool normalized, double* dist, bool* inside,
                        bool) const {
  if (!pnt || !XYZ(pnt).isFinite()) return ERR_BAD_ARGUMENTS;
  double fromOrigin[3];
  vecSub(pnt, m_origin, fromOrigin);
  // With a unit direction the dot product is the parameter itself, without a division.
  writeFoot(pnt, vecDot(fromOrigin, m_dir), foot, t, normalized, dist, inside);
  return ERR_SUCCESS;
}

Err GLine::move(double const* vec) {
  if (!vec || !XYZ(vec).isFinite()) return ERR_BAD_ARGUMENTS;
  vecAdd(m_origin, vec, m_origin);
  return ERR_SUCCESS;
}

// Works on locals until nothing can fail. Parameters are lengths, so they follow the stretch
// measured along this very direction: a factor of 2 turns bounds 0 to 5 into 0 to 10.
Err GLine::transform(Trf const& trf, TrfParam* oldToNew) {
  double origin[3], dir[3], scale = 0;
  trf.transformPoint(m_origin, origin);
  trf.transformVector(m_dir, dir);
  if (!XYZ(origin).isFinite() || !XYZ(dir).isFinite()) return ERR_BAD_ARGUMENTS;
  if (vecUnit(dir, dir, &scale)) return ERR_SINGULAR;
  std::copy_n(origin, 3, m_origin);
  std::copy_n(dir, 3, m_dir);
  for (double& t : m_params) t *= scale;
  if (oldToNew) oldToNew->setVectors(scale, 0);
  return ERR_SUCCESS;
}

// The origin stays, so bounds 0 to 5 become -5 to 0 and the line starts at its former end.
void GLine::flip(TrfParam* oldToNew) {
  vecScale(m_dir, -1, m_dir);
  negateParams(oldToNew);
}

// Shifts along direction × normal: a line along x with normal z moves towards -y for a positive
// dist. A dist of 0 needs no normal, and side is then never read.
Owner<GCurve> GLine::offset(double dist, double const* normal, Err* err) const {
  double side[3];
  Err const result = !std::isfinite(dist) || (dist != 0 && (!normal || vecCrossUnit(m_dir, normal, side)))
                         ? ERR_BAD_ARGUMENTS
                         : ERR_SUCCESS;
  if (err) *err = result;
  if (result) return nullptr;
  Owner<GLine> moved = copy();
  if (dist != 0) vecLinCom(1, m_origin, dist, side, moved->m_origin);
  return moved;
}

double GLine::approxLength(double const range[2], bool* exact) const {
  if (exact) *exact = true;
  return getRangeLength(range);
}

Err GLine::computeSegmentBBox(double t0, double t1, double* min, double* max) const {
  if (!min || !max || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  if (std::fabs(t0) >= UNSET_DOUBLE || std::fabs(t1) >= UNSET_DOUBLE) return ERR_FAILURE;
  // The parameters may come in either order, and a negative direction component swaps the ends on
  // its axis, hence the sorting per coordinate.
  for (int i = 0; i < 3; ++i) {
    std::tie(min[i], max[i]) = std::minmax({m_origin[i] + t0 * m_dir[i], m_origin[i] + t1 * m_dir[i]});
  }
  return ERR_SUCCESS;
}

Err GLine::findAffineSpan(AffineSpan* span) const {
  if (!span) return ERR_BAD_ARGUMENTS;
  XYZ start;
  getEnd(0, start);
  XYZ const dir(m_dir), across = getOrientedOrthoVecFrom(m_dir);
  XYZ third;
  vecCross(dir, across, third);
  // Stays 1 even when both ends coincide, as the direction is kept then.
  span->m_dimension = 1;
  span->m_frame = Frame(start, dir, across, third);
  return ERR_SUCCESS;
}
