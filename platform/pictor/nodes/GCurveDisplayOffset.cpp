/*
 * Wraps one curve together with a table of normals along it. The node owns both and hands out the
 * curve as its sole subnode. Whoever draws it asks the table for a normal at a curve parameter,
 * and evaluate blends the two nearest entries.
 */
#include "pictor/nodes/GCurveDisplayOffset.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

A_CLASS(LinearInterpolationOfNormals,
        ADDTable{
            8, 0, {A_FIELD(LinearInterpolationOfNormals, m_params), A_FIELD(LinearInterpolationOfNormals, m_normals)}})
A_CLASS(GCurveDisplayOffset,
        ADDTable{8, 0, {A_FIELD(GCurveDisplayOffset, m_curve), A_FIELD(GCurveDisplayOffset, m_normals)}})

LinearInterpolationOfNormals::LinearInterpolationOfNormals() = default;
LinearInterpolationOfNormals::LinearInterpolationOfNormals(Arr<double> const& params, Arr<double[3]> const& normals)
    : m_params(params), m_normals(normals) {}

Err LinearInterpolationOfNormals::evaluate(double t, double normal[3]) const {
  // The shorter array sets the count, so a parameter without a normal is not used.
  int const count = std::min(m_params.size(), m_normals.size());
  if (count == 0) return ERR_FAILURE;
  double const* params = m_params.data();
  // Counts the parameters up to and including t. With 0, 2, 4 and t = 3 it is 2, so i = 1, j = 2
  // and share = 0.5. With t = -1 or t = 4, i equals j and the end normal comes back undivided.
  int const behind = int(std::upper_bound(params, params + count, t) - params);
  int const i = std::max(behind - 1, 0), j = std::min(behind, count - 1);
  double const share = i == j ? 0 : (t - params[i]) / (params[j] - params[i]);
  vecLinCom(1 - share, m_normals[i], share, m_normals[j], normal);
  return ERR_SUCCESS;
}

GCurveDisplayOffset::GCurveDisplayOffset() = default;
GCurveDisplayOffset::~GCurveDisplayOffset() = default;

Owner<GCurveDisplayOffset> GCurveDisplayOffset::copy() const {
  Owner<GCurveDisplayOffset> out(new GCurveDisplayOffset);
  out->assignGInfo(*this);
  // Curve and normals are duplicated, so neither node depends on the other's lifetime; a missing
  // part stays null.
  if (m_curve) out->m_curve = m_curve->copy();
  if (m_normals) out->m_normals.reset(new LinearInterpolationOfNormals(*m_normals));
  return out;
}

GNodeType GCurveDisplayOffset::getGNodeType() const { return GNT_DISPLAYOFFSET; }
int GCurveDisplayOffset::numSubNodes() const { return 1; }
GNode* GCurveDisplayOffset::getSubNode(int) { return m_curve.get(); }
GNode const* GCurveDisplayOffset::getSubNode(int) const { return m_curve.get(); }
