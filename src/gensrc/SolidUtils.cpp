/*
 * Wraps the operations on solids, and access to their results, in the checks and the exception
 * translation of PublicCall. The SolidUtils functions check what they are given, then run the
 * implementation of the same name with a trailing underscore inside translate. Results come back
 * through triangulated shells, addressed by component, vertex and triangle index, or through the
 * segments and extents of an intersected curve. The accessors by index check the index before they
 * touch the array, and the setters check a value before they store it.
 */
#include "solids/SolidUtils.h"

#include "gensrc/PublicCall.h"
#include "pictor/curves/GCurve.h"
#include "pictor/draw/BoundedSpace.h"
#include "solids/analysis/SolidCurveIntersection.h"
#include "solids/tessellation/SolidOrShellTessellationControls.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeometryValidation.h"

bool SolidUtils::isValidForTessellation(GBRep const& solidOrShell) {
  return PublicCall().translate([&] { return isValidForTessellation_(solidOrShell); });
}

Owner<TriangulatedSolidOrShell> SolidUtils::tessellateSolidOrShell(GBRep const& solidOrShell,
                                                                   SolidOrShellTessellationControls const& controls) {
  PublicCall const call;
  // The validity test runs while the arguments are evaluated, outside the translate below. It has
  // a PublicCall of its own, so an exception from it is judged by the signature of
  // isValidForTessellation.
  call.checkArgument(isValidForTessellation(solidOrShell), "solidOrShell",
                     "solidOrShell is not valid for triangulation (for example, it contains no faces).");
  return call.translate([&] { return tessellateSolidOrShell_(solidOrShell, controls); });
}

Owner<Geometry> SolidUtils::clone(Geometry const* solid) {
  PublicCall const call;
  call.checkNotNull(solid, "solid");
  return call.translate([&] { return clone_(solid); });
}

Owner<Geometry> SolidUtils::createTransformed(Geometry const* solid, Trf const& transform) {
  PublicCall const call;
  call.checkNotNull(solid, "solid");
  call.checkConformal(transform);
  // Covers the translation part separately: a transform with t = (infinity, 0, 0) is refused here,
  // with a message that speaks of conformality although the part at fault is t.
  call.checkInRange(XYZ(transform.t).isFinite(), "transform", "transform is not conformal.");
  call.checkScalePositive(transform);
  return call.translate([&] { return createTransformed_(solid, transform); });
}

Owner<BoundedSpace> SolidUtils::getBoundingBox(Geometry const& solid) {
  return PublicCall().translate([&] { return getBoundingBox_(solid); });
}

OwnerArr<Geometry> SolidUtils::splitVolumes(Geometry const& solid) {
  return PublicCall().translate([&] { return splitVolumes_(solid); });
}

Owner<SolidCurveIntersection> SolidUtils::intersectSolidWithCurve(Geometry const* solid, GCurve const* curve,
                                                                  SolidCurveIntersectionOptions const* options) {
  PublicCall const call;
  call.checkNotNull(solid, "solid");
  call.checkNotNull(curve, "curve");
  // Without the third argument the message says "The input curve" instead of naming the argument.
  call.checkBoundCurve(curve, "curve");
  // Has to follow the null test of solid, since isClosedVolume receives the pointer. It runs
  // outside translate, so an exception it throws leaves this function unchanged.
  call.checkArgument(GeometryValidation::isClosedVolume(solid), "solid",
                     "The input solid is not a closed geometric volume.");
  // The options have not been checked; they reach the implementation as they came, null included.
  return call.translate([&] { return intersectSolidWithCurve_(solid, curve, options); });
}

// --- Triangles

void SolidOrShellTessellationControls::setAccuracy(double accuracy) {
  PublicCall().checkPositiveLength(accuracy, "accuracy");
  m_accuracy = accuracy;
}

// Limited like a length.
void SolidOrShellTessellationControls::setMinExternalAngleBetweenTriangles(double minExternalAngleBetweenTriangles) {
  PublicCall().checkPositiveLength(minExternalAngleBetweenTriangles, "minExternalAngleBetweenTriangles");
  m_minExternalAngleBetweenTriangles = minExternalAngleBetweenTriangles;
}

// Zero switches the constraint off, as the message says, so it is a legal setting, not a missing
// one.
void SolidOrShellTessellationControls::setMinAngleInTriangle(double minAngleInTriangle) {
  PublicCall().checkInRange(isMinAngleInTriangleInRange(minAngleInTriangle), "minAngleInTriangle",
                            "The given value for minAngleInTriangle must be at least 0 and less than 60 degrees, "
                            "expressed in radians. The value 0 means to ignore the minimum angle constraint.");
  m_minAngleInTriangle = minAngleInTriangle;
}

void SolidOrShellTessellationControls::setLevelOfDetail(double levelOfDetail) {
  PublicCall().checkInRange(isLevelOfDetailInRange(levelOfDetail), "levelOfDetail",
                            "The given value for levelOfDetail must lie between 0 and 1 (inclusive).");
  m_levelOfDetail = levelOfDetail;
}

// Returns a pointer into m_shellComponents, not a copy: the caller must not delete it or use it
// after this object is gone.
TriangulatedShellComponent* TriangulatedSolidOrShell::getShellComponent(int componentIndex) {
  PublicCall().checkArgument(isValidComponentIndex(componentIndex), "componentIndex",
                             "Shell component index componentIndex is out of range.");
  return &m_shellComponents[componentIndex];
}

XYZ TriangulatedShellComponent::getVertex(int vertexIndex) const {
  PublicCall().checkArgument(isValidVertexIndex(vertexIndex), "vertexIndex", "vertexIndex is out of range.");
  return m_vertices[vertexIndex];
}

// As with getShellComponent, the result points into this object's own array and stays owned by it.
TriangleInShellComponent* TriangulatedShellComponent::getTriangleForAPI(int triangleIndex) {
  PublicCall().checkArgument(isValidTriangleIndex(triangleIndex), "triangleIndex", "triangleIndex is out of range.");
  return &m_triangles[triangleIndex];
}

// --- The pieces of a curve

void SolidCurveIntersectionOptions::setResultType(SolidCurveIntersectionMode::Enum resultType) {
  // The name is used only as a yes or no: the pointer converts to true for the values 0 and 1,
  // while 2 gives nullptr, thus false, and the check throws.
  PublicCall().checkEnum(Enum::getNameAsConstChar(resultType), "resultType", "SolidCurveIntersectionMode");
  m_resultType = resultType;
}

SolidCurveIntersection::SolidCurveIntersection(SolidCurveIntersectionMode::Enum resultType, OwnerArr<GCurve>& curves,
                                               Arr<CurveExtents>& curveExtents)
    : m_resultType(resultType) {
  // m_resultType is already set at this point, but a throw here ends the construction, so no
  // object with an unnamed mode comes into being.
  PublicCall().checkEnum(Enum::getNameAsConstChar(resultType), "resultType", "SolidCurveIntersectionMode");
  constructor_(curves, curveExtents);
}

// Hands out a copy that the caller owns, so changes to it don't reach the stored segment.
Owner<GCurve> SolidCurveIntersection::getCurveSegment(int index) const {
  PublicCall().checkArgument(isValidCurveIndex(index), "index", "index is out of range.");
  return m_curveSegments[index]->copy();
}

CurveExtents SolidCurveIntersection::getCurveSegmentExtents(int index) const {
  // Tests the index against the extents as well, as they are a separate array: if 2 is a valid
  // curve index but only two extents are stored, 2 is refused here.
  PublicCall().checkArgument(isValidCurveIndex(index) && index < m_curveSegmentExtents.size(), "index",
                             "index is out of range.");
  return m_curveSegmentExtents[index];
}

Owner<GCurve> SolidCurveIntersectionEnumerator::getCurrent() const {
  return PublicCall().translate([&] { return getCurrent_(); });
}
