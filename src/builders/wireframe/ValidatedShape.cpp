/*
 * Checks graphics nodes and keeps copies of those that pass. Both forms of addShape send each node
 * through validateGNode, which picks the check by the node's type, while addValidatedShape copies
 * without checking and skips nulls with a warning. The copies gather in m_nodes over all calls,
 * and getNodes lends pointers to them that stay owned by the shape.
 */
#include "builders/wireframe/ValidatedShape.h"

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/DbgGeometryObjectFileOperator.h"
#include "pictor/curves/CurveValidation.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/NodeTools.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "ValidatedShape";

// Defined here because deleting the owned nodes needs the full GNode type, which the header just
// declares.
ValidatedShape::ValidatedShape() = default;
ValidatedShape::~ValidatedShape() = default;

// --- Checks

// Lengths that are no numbers don't fit.
static bool fitsDesignSize(double length) { return length <= MAX_LENGTH; }

// Expects a node, not null: the casts would let null through to the type query, which uses it.
bool ValidatedShape::validateGNode_(GNode const* node) const {
  if (auto const* const geometry = dynamic_cast<Geometry const*>(node)) return isValidGeometry_(geometry);
  // Accepted by type alone; their content isn't looked at.
  if (dynamic_cast<GPolyMesh const*>(node) || dynamic_cast<GInstance const*>(node)) return true;
  if (auto const* const curve = dynamic_cast<GCurve const*>(node)) return validateCurve(curve);
  if (auto const* const pnt = dynamic_cast<GPoint const*>(node)) return validatePoint(pnt);
  if (node->getGNodeType() == GNT_DIRECTCONTEXT) return true;
  if (auto const* const group = dynamic_cast<GGroup const*>(node))
    return DbgGeometryObjectFileOperator::isFlatGroupWithCurvesPointsAndPolyLinesOnly(group);
  return A_FAIL(false, 8, "Found an unsupported GNode subtype: %s", node->getRuntimeClass()->getName());
}

bool ValidatedShape::validateCurve_(GCurve const* curve) const {
  // Comes first because the box below is computed between the two end parameters, which an
  // unbounded curve lacks.
  if (!GNodeInputValidation::isBoundCurve(curve)) return A_FAIL(false, 5, "Attempted to add an unbounded curve");
  if (!GNodeInputValidation::isCurveNotDegenerate(curve))
    return A_FAIL(false, 5, "Attempted to add a degenerate curve");
  if (curve->isTooShort()) return A_FAIL(false, 5, "Attempted to add a too short curve");
  XYZ low, high;
  if (curve->computeSegmentBBox(curve->getEndParam(0), curve->getEndParam(1), low, high))
    return A_FAIL(false, 5, "Failed to get a bounding box. That's bad.");
  // The diagonal of the box is measured, not its place: a short curve far from the origin passes,
  // whereas validatePoint_ measures from the origin.
  if (!fitsDesignSize(vecDist(low, high)))
    return A_FAIL(false, 5, "Attempted to add a curve that doesn't fit into Tavro design cube");
  return true;
}

bool ValidatedShape::validatePoint_(GPoint const* pnt) const {
  if (fitsDesignSize(pnt->m_pnt.length())) return true;
  return A_FAIL(false, 5, "Attempted to add a point that doesn't fit into the Tavro design cube.");
}

bool ValidatedShape::isValidGeometry_(Geometry const* geometry) const {
  GeomValidationInfo info;
  // The details gathered in info are dropped; the verdict alone counts.
  return geometry && geometry->validate(GVT_OPEN_SHELL, &info);
}

// --- Nodes

int ValidatedShape::addShapeInternal_(Arr<GNode const*> const& nodes) {
  int const oldCount = m_nodes.size();
  for (GNode const* const node : nodes)
    if (validateGNode(node)) m_nodes.append(copyObject(node, CopyObjectOptions()));
  // A refused node doesn't stop the rest: of three nodes with one refused, two are copied and the
  // answer is 2.
  return m_nodes.size() - oldCount;
}

int ValidatedShape::addShape(OwnerArr<GNode> const& nodes) {
  Arr<GNode const*> pointers;
  for (int i = 0; i < nodes.size(); ++i) pointers.append(nodes[i]);
  return addShapeInternal_(pointers);
}

void ValidatedShape::addValidatedShape_(OwnerArr<GNode> const& nodes) {
  for (int i = 0; i < nodes.size(); ++i) {
    if (nodes[i])
      m_nodes.append(copyObject(nodes[i], CopyObjectOptions()));
    else
      A_WARN(8, "null pointer found in input to addValidatedShape; ignored.");
  }
}

Arr<GNode*> ValidatedShape::getNodes_() const {
  Arr<GNode*> nodes;
  for (int i = 0; i < m_nodes.size(); ++i)
    if (m_nodes[i]) nodes.append(m_nodes[i]);
  return nodes;
}
