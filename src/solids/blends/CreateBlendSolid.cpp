/*
 * Makes the solid between two profiles: straight from one to the other, up to a point, or along a
 * path. The entry points wrap their profiles in BlendSection objects and hand them to
 * createBlendInternal, except that coplanar loops can go to createBlendSolid_OLD instead.
 * BlendPlacement first refuses input that can't make a solid. Then each section that has a loop is
 * turned to the direction of the blend, the vertex pairs are matched to the turned loops, and
 * createBlendFaces makes the faces. Index 0 stands for the bottom and index 1 for the top.
 */
#include "solids/blends/CreateBlendSolid.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurvePredicates.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendDebugModes.h"
#include "solids/blends/BlendFaces.h"
#include "solids/blends/BlendSection.h"
#include "solids/blends/CreateBlendSolid_OLD.h"
#include "solids/blends/ValidateVertexPairSet.h"
#include "solids/blends/VertexMapping.h"
#include "solids/transports/Transport.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

// Path and transport go together, so one without the other is refused, and at most one section may
// be a point. A path must be bound because both of its ends are evaluated later. The null tests
// come first, so that the lines guarded by isOk can dereference the sections.
Err checkInput(GCurve const* path, Transport const* transport, BlendSection const* bottom, BlendSection const* top,
               Geometry const* geometry) {
  bool isOk = !path == !transport && bottom && top && geometry && (!path || path->isBound());
  isOk = isOk && !(bottom->m_pPoint && top->m_pPoint);
  for (BlendSection const* section : {bottom, top})
    isOk = isOk && (section->m_pPlane || section->m_pPoint) && !section->isOpen() && !section->isSingleClosedCurve();
  return isOk ? ERR_SUCCESS : A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createBlendInternal");
}

// What is to be known of the two profiles before anything is made of them.
class BlendPlacement {
 public:
  // Keeps pointers to the sections and a reference to the tolerances, so these must outlive the
  // placement.
  BlendPlacement(GCurve const* path, BlendSection const& bottom, BlendSection const& top, TessEpsCntrl const& tols)
      : m_path(path), m_sections{&bottom, &top}, m_tols(tols) {}

  // Must run before findNormals and getBlendDir, which both read the directions when there is a
  // path.
  Err findPathDirs();
  Err findNormals();
  Err checkPlanes() const;
  // Along which the section of that end is passed through.
  Err getBlendDir(int end, XYZ* dir) const;

 private:
  Err checkLineBesideSections(Plane const& bottom, Plane const& top) const;
  Err checkLineBesideSection(int end, GLine const& line) const;

  GCurve const* m_path;
  BlendSection const* m_sections[2];
  TessEpsCntrl const& m_tols;
  XYZ m_pathDirs[2];
  XYZ m_normals[2];
};

Err BlendPlacement::findPathDirs() {
  if (!m_path) return ERR_SUCCESS;
  // On the normalized range 0 and 1 are the two ends of the path, so the array index serves as the
  // parameter too.
  for (int end : {0, 1}) m_path->evaluate(/*normalized=*/true, end, nullptr, nullptr, nullptr, m_pathDirs[end]);
  if (m_pathDirs[0].isZero() || m_pathDirs[1].isZero()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Path curve is singular.");
  return ERR_SUCCESS;
}

// Only the top may be a point, since a bottom without a plane fails at once.
Err BlendPlacement::findNormals() {
  BlendSection const &bottom = *m_sections[0], &top = *m_sections[1];
  if (!bottom.m_pPlane) return A_FAIL(ERR_FAILURE, 5, "createBlendInternal: Can not get plane normal.");
  m_normals[0] = bottom.m_pPlane->getNorm();
  if (top.m_pPoint) {
    // An apex within the vertex tolerance of the bottom plane would leave the body without height.
    if (planePntDist(top.m_origin, bottom.m_origin, m_normals[0]) <= m_tols.getVertexEps())
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate blend or swept blend input.");
    // A point has no plane of its own. Without a path it borrows the normal of the bottom, which
    // makes the planes parallel, so checkPlanes never looks for a meeting line that would have to
    // be compared with a loop at the top.
    m_normals[1] = m_path ? m_pathDirs[1] : m_normals[0];
    return ERR_SUCCESS;
  }
  if (!top.m_pPlane) return A_FAIL(ERR_FAILURE, 5, "createBlendInternal: Cannot get plane normal.");
  m_normals[1] = top.m_pPlane->getNorm();
  return ERR_SUCCESS;
}

Err BlendPlacement::checkPlanes() const {
  Plane const bottom(m_normals[0], m_sections[0]->m_origin), top(m_normals[1], m_sections[1]->m_origin);
  // With a path only its length matters here and the planes aren't compared. Without one, profiles
  // in the same plane enclose nothing.
  if (m_path ? m_path->isTooShort() : surfacesAreCoincident(&bottom, &top))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate blend or swept blend.");
  // Parallel planes have no common line, and checkLineBesideSections treats a missing line as an
  // error.
  if (m_path || vecsAreParallel(m_normals[0], m_normals[1])) return ERR_SUCCESS;
  return checkLineBesideSections(bottom, top);
}

// Where the planes meet they must not touch a profile, or the side faces would run through each other.
Err BlendPlacement::checkLineBesideSections(Plane const& bottom, Plane const& top) const {
  OwnerArr<GCurve> curves;
  if (intersectSurfaces(&bottom, &top, &curves, /*analyticOnly=*/true)) return ERR_FAILURE;
  if (curves.empty()) return A_FAIL(ERR_FAILURE, 5, "createBlendInternal: Non-parallel lines do not intersect!");
  auto const* const line = dynamic_cast<GLine const*>(static_cast<GCurve const*>(curves[0]));
  if (!line) return A_FAIL(ERR_FAILURE, 5, "Unexpected type of plane intersection");
  for (int end : {0, 1})
    if (Err const err = checkLineBesideSection(end, *line)) return err;
  return ERR_SUCCESS;
}

Err BlendPlacement::checkLineBesideSection(int end, GLine const& line) const {
  BlendSection const& section = *m_sections[end];
  XYZ across;
  // The product lies in the plane of the section at right angles to the line, so extents along it
  // tell how far the profile reaches towards the line.
  vecCross(m_normals[end], line.getVec(), across);
  double const toLine = vecDot(XYZ(line.getOrigin()) - section.m_origin, across);
  // A line through the origin of the section lies on neither side of it, so there is no extent to
  // compare.
  if (std::fabs(toLine) <= DOUBLE_EPS) return ERR_FAILURE;
  double below, above;
  if (computeCurveLoopExtents(section.m_pLoop.get(), section.m_origin, across, m_tols, &below, &above))
    return ERR_FAILURE;
  // The sign of toLine tells on which side the line lies. With toLine = -5 the extent below
  // counts: 3 leaves a gap and passes, while 5 touches the line and fails.
  return (toLine < 0 ? below : above) >= std::fabs(toLine) ? ERR_FAILURE : ERR_SUCCESS;
}

// Along a path each end has its own direction. Without one both ends share the direction from the
// origin of the bottom to that of the top, and origins that coincide end in ERR_FAILURE.
Err BlendPlacement::getBlendDir(int end, XYZ* dir) const {
  if (m_path) {
    *dir = m_pathDirs[end];
    return ERR_SUCCESS;
  }
  *dir = m_sections[1]->m_origin - m_sections[0]->m_origin;
  return dir->unit() ? A_FAIL(ERR_FAILURE, 5, "Degenerate blend.") : ERR_SUCCESS;
}

}

Err createBlendSolid(CurveLoop const* bottom, CurveLoop const* top, Geometry* geometry, BlendHistInfo const& histInfo,
                     crs::Set<VertexPair> const* vertexPairs, bool useFirstGenerationIfCoplanar,
                     CreateSweptSolidOptions const* options) {
  BlendSection bottomSection(bottom, /*trf=*/nullptr), topSection(top, /*trf=*/nullptr);
  if (useFirstGenerationIfCoplanar && surfacesAreCoincident(bottomSection.m_pPlane.get(), topSection.m_pPlane.get())) {
    if (DebugModes::WarnOnDegenerateBlends.isSet()) A_WARN(8, "Encountered degenerate blend.");
    // The first version takes just the loops and the geometry, so history info, vertex pairs and
    // options have no effect on this route.
    return createBlendSolid_OLD(bottom, top, geometry);
  }
  return createBlendInternal(/*path=*/nullptr, /*transport=*/nullptr, &bottomSection, &topSection, geometry, histInfo,
                             vertexPairs, options);
}

Err createConicalBlendSolid(CurveLoop const* base, double const* apex, Geometry* geometry,
                            BlendHistInfo const& histInfo) {
  if (!apex) return ERR_BAD_ARGUMENTS;
  // The apex has to be the top, because findNormals needs a plane at the bottom.
  BlendSection baseSection(base, /*trf=*/nullptr), apexSection = BlendSection::createPoint(apex);
  return createBlendInternal(/*path=*/nullptr, /*transport=*/nullptr, &baseSection, &apexSection, geometry, histInfo,
                             /*vertexPairs=*/nullptr, /*options=*/nullptr);
}

Err createSweptBlendSolid(GCurve const* path, Transport const& transport, CurveLoop const* bottom, CurveLoop const* top,
                          Geometry* geometry, BlendHistInfo const& histInfo, crs::Set<VertexPair> const* vertexPairs,
                          CreateSweptSolidOptions const* options) {
  if (!path || !path->isBound() || !bottom || !top || !geometry)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweptBlendSolid.");
  Trf toBottom;
  // The parameters go from the end of the path back to its start, so the transform leads from the
  // top to the bottom. Only the top section gets it.
  if (transport.getCurveTransportTrf(path, path->getEndParam(1), path->getEndParam(0), &toBottom, /*dTrf=*/nullptr))
    return ERR_FAILURE;
  BlendSection bottomSection(bottom, /*trf=*/nullptr), topSection(top, &toBottom);
  return createBlendInternal(path, &transport, &bottomSection, &topSection, geometry, histInfo, vertexPairs, options);
}

Err createBlendInternal(GCurve const* path, Transport const* transport, BlendSection* bottom, BlendSection* top,
                        Geometry* geometry, BlendHistInfo const& histInfo, crs::Set<VertexPair> const* vertexPairs,
                        CreateSweptSolidOptions const* options) {
  if (Err const err = checkInput(path, transport, bottom, top, geometry)) return err;
  BlendPlacement placement(path, *bottom, *top, geometry->getTessEpsCntrl());
  if (Err const err = placement.findPathDirs()) return err;
  if (Err const err = placement.findNormals()) return err;
  if (Err const err = placement.checkPlanes()) return err;

  // A copy, because the caller's set is const and turning a loop changes the numbers of its
  // vertices.
  crs::Set<VertexPair> pairs;
  if (vertexPairs) pairs = *vertexPairs;
  BlendSection* const sections[2] = {bottom, top};
  for (int end : {0, 1}) {
    // A point has no loop to turn and no vertices to renumber.
    if (sections[end]->m_pPoint) continue;
    XYZ dir;
    if (Err const err = placement.getBlendDir(end, &dir)) return err;
    bool flipped = false;
    (void)orientBlendSection(sections[end], dir, &flipped);
    // Given pairs use the numbers of the caller's loops, so a flipped section needs its entries
    // remapped. Default pairs are made after this loop, from sections already turned, and need no
    // such step.
    if (flipped && vertexPairs && remapVertexIndices(end, sections[end]->getNumLoopCurves(), &pairs))
      return ERR_FAILURE;
  }

  if (vertexPairs) {
    int const counts[2] = {bottom->getNumLoopCurves(), top->getNumLoopCurves()};
    if (validateVertexPairSet(pairs, counts))
      return A_FAIL(ERR_REFUSED, 5, "createBlendInternal: encountered invalid vertex pair set.");
  } else if (createDefaultVertexMappingForBlendSections(bottom, top, &pairs)) {
    return ERR_FAILURE;
  }
  return createBlendFaces(path, transport, bottom, top, &pairs, /*createEndFaces=*/true, geometry, histInfo, options);
}
