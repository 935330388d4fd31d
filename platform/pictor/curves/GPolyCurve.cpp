/*
 * Holds a chain of owned curves as one node and passes copying and box requests on to them, while
 * null entries are tolerated.
 */
#include "pictor/curves/GPolyCurve.h"

#include "pictor/curves/FieldDump.h"

A_CLASS(GPolyCurve, ADDTable{alignof(GPolyCurve), 0, {A_FIELD(GPolyCurve, m_curves)}})

GPolyCurve::GPolyCurve(int tag) { setTag(tag); }

GPolyCurve::GPolyCurve(OwnerArr<GCurve>& curves, int tag) : GPolyCurve(tag) { m_curves.swap(curves); }

GPolyCurve::GPolyCurve(GPolyCurve const& other) : GNode(other) {
  m_curves.reserve(other.m_curves.size());
  for (int i = 0; i < other.m_curves.size(); ++i) {
    // A null entry stays null, so that the indices of both chains agree.
    m_curves.append(other.m_curves[i] ? other.m_curves[i]->copy() : Owner<GCurve>());
  }
}

void GPolyCurve::dump(ADumpContext& context) const { dumpFields(*this, GNode::s_GetARunTimeClass(), context); }

GNodeType GPolyCurve::getGNodeType() const { return GNT_POLYCURVE; }

// The boxes are joined in a local, so out keeps its value when a curve fails. A chain without any
// box gives false.
bool GPolyCurve::getBoundingBoxDirectly(Outline* out) const {
  Outline all;
  for (int i = 0; i < m_curves.size(); ++i) {
    Outline box;
    if (!m_curves[i]) continue;
    if (!m_curves[i]->getBoundingBoxDirectly(&box)) return false;
    all.add(box);
  }
  if (out) *out = all;
  return !all.isEmpty();
}

Owner<GPolyCurve> GPolyCurve::copy() const { return Owner<GPolyCurve>(new GPolyCurve(*this)); }
