/*
 * Keeps the points of a polyline and evaluates it by a parameter that gives each side an equal
 * share, whatever its length.
 */
#include "pictor/curves/GPolyLine.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/FieldDump.h"

A_CLASS(GPolyLine, ADDTable{alignof(GPolyLine), 0, {A_FIELD(GPolyLine, m_coords), A_FIELD(GPolyLine, m_filled)}})

GPolyLine::GPolyLine(int tag) { setTag(tag); }

void GPolyLine::dump(ADumpContext& context) const { dumpFields(*this, GNode::s_GetARunTimeClass(), context); }

GNodeType GPolyLine::getGNodeType() const { return GNT_POLYLINE; }

bool GPolyLine::getBoundingBoxDirectly(Outline* out) const {
  if (out) {
    out->makeEmpty();
    for (auto const& pnt : m_coords) out->addPoint(pnt);
  }
  // An empty polyline returns false and leaves an emptied box.
  return !m_coords.empty();
}

void GPolyLine::setCoord(Arr<double[3]> const& pnts) { m_coords = pnts; }

void GPolyLine::setCoord(Arr<XYZ> const& pnts) {
  m_coords.resize(pnts.size());
  for (int i = 0; i < pnts.size(); ++i) setCoord(i, pnts[i]);
}

void GPolyLine::setCoord(int i, double const* p) { std::copy_n(p, 3, m_coords[i]); }

void GPolyLine::evaluate(double t, double* p, double* unitDir) const {
  int const sides = m_coords.size() - 1;
  if (p) vecZero(p);
  if (unitDir) vecZero(unitDir);
  if (sides < 0) return;
  // With four points, t = 0.5 gives place 1.5: halfway along side 1. At t = 1 the side is held at
  // the last one and the share is 1, which hits the last point. A t that isn't finite counts as 0.
  double const place = std::clamp(std::isfinite(t) ? t : 0, 0.0, 1.0) * sides;
  int const side = std::clamp(static_cast<int>(place), 0, std::max(sides - 1, 0));
  double const *start = m_coords[side], *end = m_coords[std::min(side + 1, sides)];
  if (p) vecLinCom(1 - (place - side), start, place - side, end, p);
  if (unitDir) {
    vecSub(end, start, unitDir);
    // A side without length, or a single point, has direction zero.
    if (vecUnit(unitDir)) vecZero(unitDir);
  }
}

Owner<GPolyLine> GPolyLine::copy() const { return Owner<GPolyLine>(new GPolyLine(*this)); }
