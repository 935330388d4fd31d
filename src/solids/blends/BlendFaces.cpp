/*
 * Builds the faces of a blend between two sections, straight or along a path. After the inputs are
 * checked, a builder turns the ordered vertex connections into sides, makes the end faces if asked
 * to, adds a face for each side and updates the envelopes of the end faces. That order matters:
 * the side faces need the list of sides and are handed the end faces. A second entry point makes
 * the side faces alone, from two curve loops, and finds the connections itself if none are given.
 */
#include "solids/blends/BlendFaces.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "pictor/nodes/TagOf.h"
#include "solids/blends/BlendSection.h"
#include "solids/blends/CreateSweptBlendFace.h"
#include "solids/blends/CurveBlender.h"
#include "solids/blends/OrderVertexPairs.h"
#include "solids/blends/ValidateVertexPairSet.h"
#include "solids/blends/VertexMapping.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

// Of the angle by which an end face may lean against the path: a tenth of a degree.
constexpr double MIN_PARALLEL_COSINE = 0.9999984769129011;

// A side face lies between two connections, and narrows to a vertex where it has no curve.
struct BlendSide {
  // Each connection pairs a vertex of the bottom section, first, with one of the top, second.
  VertexPair start, end;
  GCurve const* bottomCurve = nullptr;
  GCurve const* topCurve = nullptr;

  int getBottomTag() const { return tagOf(bottomCurve); }
  int getTopTag() const { return tagOf(topCurve); }
  // The bottom's tag names the side, or the top's where the bottom narrows to a vertex.
  int getMainTag() const { return bottomCurve ? getBottomTag() : getTopTag(); }
};

struct BlendSideHists {
  FaceHist face;
  EdgeHist bottomEdge, topEdge, startEdge, endEdge;
};

// Serves one blend. It keeps references to the sections and the history info, which must outlive
// it.
class BlendFacesBuilder {
 public:
  BlendFacesBuilder(GCurve const* path, Transport const* transport, BlendSection const& bottom, BlendSection const& top,
                    Geometry* geom, BlendHistInfo const& histInfo, CreateSweptSolidOptions const* options)
      : m_path(path),
        m_transport(transport),
        m_bottom(bottom),
        m_top(top),
        m_geom(geom),
        m_histInfo(histInfo),
        m_options(options) {}

  Err findSides(crs::Set<VertexPair> const* vertexPairs);
  Err addEndFaces();
  Err addSideFaces();
  void updateEndEnvelopes();

 private:
  void addEndFace(int end, Plane const& plane);
  Err makeEndPlane(int end, XYZ const& blendDir, Owner<Plane>* plane) const;
  Err makeHists(int side, BlendSideHists* hists) const;
  EdgeHist makeSideEdgeHist(VertexPair const& connection, int tagBefore, int tagAfter) const;

  GCurve const* m_path;
  Transport const* m_transport;
  BlendSection const& m_bottom;
  BlendSection const& m_top;
  Geometry* m_geom;
  BlendHistInfo const& m_histInfo;
  CreateSweptSolidOptions const* m_options;
  Arr<BlendSide> m_sides;
  // Set by findSides. An open profile has no neighbour beyond its first and last side, and its
  // ring isn't closed.
  bool m_isOpen = false;
  // Bottom, then top. An entry stays null where the section is a point or no end faces are wanted.
  Face* m_endFaces[2] = {nullptr, nullptr};
};

Err BlendFacesBuilder::findSides(crs::Set<VertexPair> const* vertexPairs) {
  Arr<Arr<int>> orderedPairs;
  if (extractOrderedVertexPairs(vertexPairs, &m_bottom, &m_top, &orderedPairs))
    return A_FAIL(ERR_FAILURE, 5, "createBlendfaces: Could not order the vertex connections.");
  CurveBlender const blender(&m_bottom, &m_top, orderedPairs);
  m_isOpen = blender.hasOpenProfile();
  CurveBlenderIterator it;
  it.init(&blender);
  // Each stop of the iterator after the first ends one side and begins the next: the stops a, b, c
  // give the sides a to b and b to c.
  for (VertexPair start(it.mVert1, it.mVert2);;) {
    it.next();
    if (it.mIsDone) return ERR_SUCCESS;
    BlendSide& side = m_sides.extend();
    side.start = start;
    side.end = start = VertexPair(it.mVert1, it.mVert2);
    findCurvesBetween(m_bottom, m_top, side.start, side.end, &side.bottomCurve, &side.topCurve);
  }
}

// The top comes first: the bottom takes its axes.
Err BlendFacesBuilder::addEndFaces() {
  XYZ blendDir = m_top.m_origin - m_bottom.m_origin;
  // Without a direction from bottom to top there is no telling which way the end normals should
  // point.
  if (blendDir.unit())
    return A_FAIL(ERR_FAILURE, 5, "Unhandled case for blend or swept blend; profile plane origins coincide.");
  Owner<Plane> topPlane;
  // A section that is a point has no area to close, so it gets no end face.
  if (!m_top.m_pPoint) {
    if (Err const err = makeEndPlane(1, blendDir, &topPlane)) return err;
    addEndFace(1, *topPlane);
  }
  if (m_bottom.m_pPoint) return ERR_SUCCESS;
  Owner<Plane> bottomPlane;
  // Only without a path, where both ends face along one direction. Taking the top's axes keeps
  // rounding from tilting the two planes against each other. y is reversed along with the normal
  // so that the axes keep their handedness.
  if (!m_path && topPlane && m_bottom.m_pPlane && vecsAreParallel(m_bottom.m_pPlane->getNorm(), topPlane->getNorm())) {
    // Exactly parallel caps.
    bottomPlane.reset(new Plane(topPlane->getXDir(), -topPlane->getYDir(), -topPlane->getNorm(), m_bottom.m_origin));
  } else if (Err const err = makeEndPlane(0, blendDir, &bottomPlane)) {
    return err;
  }
  addEndFace(0, *bottomPlane);
  return ERR_SUCCESS;
}

// With the normal out of the solid.
Err BlendFacesBuilder::makeEndPlane(int end, XYZ const& blendDir, Owner<Plane>* plane) const {
  BlendSection const& section = end == 0 ? m_bottom : m_top;
  if (!section.m_pPlane)
    return A_FAIL(ERR_FAILURE, 5, end == 0 ? "Null bottom section plane" : "Null top section plane");
  XYZ x, y, normal, origin, along = blendDir;
  section.m_pPlane->getVecs(x, y, normal, origin);
  if (m_path) {
    // The end's number serves as the normalized parameter, 0 or 1. The path's tangent there takes
    // the place of the straight blend direction.
    m_path->evaluate(/*normalized=*/true, end, nullptr, nullptr, nullptr, along);
    // The absolute value admits a normal of either sense, which is set right below. The negated
    // comparison makes a NaN fail as well.
    if (!(std::fabs(vecDot(normal, along)) > MIN_PARALLEL_COSINE))
      return A_FAIL(ERR_FAILURE, 5, "One of the profile planes is not perpendicular to the swept blend path curve.");
  }
  // With a normal and a direction both along +z, the bottom gets -1 and is turned to face -z,
  // while the top gets 1 and stays. Reversing y too keeps the axes' handedness.
  double const outwards = vecDot(normal, along) * (end == 0 ? -1 : 1);
  if (outwards < 0) {
    normal = -normal;
    y = -y;
  }
  plane->reset(new Plane(x, y, normal, origin));
  return ERR_SUCCESS;
}

void BlendFacesBuilder::addEndFace(int end, Plane const& plane) {
  FaceHist const hist(end == 0 ? m_histInfo.m_bottomEndFaceType : m_histInfo.m_topEndFaceType, -1, -1);
  // The plane still belongs to the caller, so the face is given a copy of its own.
  auto* const face = new Face(&hist, plane.copy(/*copyEnvelope=*/false).release(), m_geom, /*normalFlipped=*/false);
  face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  // An element id of -1 means that there is none, and the style isn't touched.
  if (m_histInfo.m_elementId != -1) face->setGStyleId(m_histInfo.m_elementId);
  m_endFaces[end] = face;
}

// The two sides that meet at a connection must describe their common edge alike. In scheme 2 the
// tags depend on the connection alone; otherwise one side's main tag before and the other's after
// come out the same from both.
EdgeHist BlendFacesBuilder::makeSideEdgeHist(VertexPair const& connection, int tagBefore, int tagAfter) const {
  if (m_histInfo.m_scheme == 2) {
    tagBefore = m_top.getCurveTag(connection.second());
    tagAfter = m_bottom.getCurveTag(connection.first());
  }
  return EdgeHist(m_histInfo.m_rulingEdgeType, tagBefore, tagAfter, -1);
}

Err BlendFacesBuilder::makeHists(int k, BlendSideHists* hists) const {
  int const scheme = m_histInfo.m_scheme;
  if (scheme < 0 || scheme > 2) return A_FAIL(ERR_FAILURE, 5, "Unimplemented history scheme");
  BlendSide const& side = m_sides[k];
  int const mainTag = side.getMainTag(), bottomTag = side.getBottomTag(), topTag = side.getTopTag();
  // Scheme 0 names a side face by its main tag alone, the others by the tags of both its curves.
  hists->face = scheme == 0 ? FaceHist(m_histInfo.m_sideFaceType, mainTag, -1)
                            : FaceHist(m_histInfo.m_sideFaceType, bottomTag, topTag);
  // The 1 here and the 0 for the top tell the two profile edges apart, which in scheme 0 have the
  // same tag.
  hists->bottomEdge = EdgeHist(m_histInfo.m_profileEdgeType, mainTag, 1, -1);
  hists->topEdge = EdgeHist(m_histInfo.m_profileEdgeType, scheme == 0 ? mainTag : topTag, 0, -1);

  // Goes round the ring: with four sides, -1 gives side 3 and 4 gives side 0. Adding n first is
  // needed because the remainder of a negative number is negative. Past the ends of an open
  // profile the tag is -1.
  auto const getNeighbourTag = [&](int i) {
    int const n = m_sides.size();
    return m_isOpen && (i < 0 || i == n) ? -1 : m_sides[(i + n) % n].getMainTag();
  };
  hists->startEdge = makeSideEdgeHist(side.start, getNeighbourTag(k - 1), mainTag);
  hists->endEdge = makeSideEdgeHist(side.end, mainTag, getNeighbourTag(k + 1));
  return ERR_SUCCESS;
}

// Each face shares the edge that the one before it ended with; the last one closes the ring.
Err BlendFacesBuilder::addSideFaces() {
  Edge *firstEdge = nullptr, *lastEdge = nullptr;
  for (int k = 0; k < m_sides.size(); ++k) {
    BlendSide const& side = m_sides[k];
    XYZ bottomStart, topStart;
    if (m_bottom.getVertex(side.start.first(), bottomStart) || m_top.getVertex(side.start.second(), topStart))
      return ERR_FAILURE;
    // A side may narrow to a vertex at one section but not at both, as nothing would be left to
    // span a face.
    if (!side.bottomCurve && !side.topCurve) return ERR_FAILURE;
    BlendSideHists hists;
    if (Err const err = makeHists(k, &hists)) return err;
    // For the last side of a closed profile, the edge that the first side began with is passed as
    // its end edge. An open profile ends with an edge of its own.
    bool const closesRing = !m_isOpen && k + 1 == m_sides.size();
    Edge *startEdge = nullptr, *endEdge = nullptr;
    Err const err = createSweptBlendFace(m_path, m_transport, bottomStart, topStart, side.bottomCurve, hists.bottomEdge,
                                         side.topCurve, hists.topEdge, hists.face, m_endFaces[0], m_endFaces[1], m_geom,
                                         /*outFace=*/nullptr, lastEdge, &hists.startEdge,
                                         closesRing ? firstEdge : nullptr, &hists.endEdge, /*outBottomEdge=*/nullptr,
                                         /*outTopEdge=*/nullptr, &startEdge, &endEdge, m_options);
    // ERR_SINGULAR is passed on so that the caller can tell it apart; other errors become
    // ERR_FAILURE.
    if (err) return err == ERR_SINGULAR ? err : ERR_FAILURE;
    if (k == 0) firstEdge = startEdge;
    lastEdge = endEdge;
  }
  return ERR_SUCCESS;
}

// Belongs after the side faces: the end faces are made without envelopes and with a loop that is
// still empty.
void BlendFacesBuilder::updateEndEnvelopes() {
  for (Face* face : m_endFaces)
    if (face) face->updateEnvelope(/*updateLoops=*/true);
}

Err checkSections(GCurve const* path, Transport const* transport, BlendSection const* bottom, BlendSection const* top,
                  bool createEndFaces, Geometry const* geom) {
  // Path and transport go together: both are given or neither.
  if (!path != !transport || !bottom || !top || !geom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createBlendFaces");
  if (path && !path->isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid path for swept blend.");
  if (bottom->m_pPoint && top->m_pPoint) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Both blend profiles are points.");
  if (bottom->isOpen() != top->isOpen())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Cannot blend an open profile to a closed profile.");
  if (createEndFaces) {
    // An open profile encloses no area that an end face could cover.
    if (bottom->isOpen()) return ERR_BAD_ARGUMENTS;
    for (BlendSection const* section : {bottom, top})
      if (!section->m_pPlane && !section->m_pPoint) return ERR_BAD_ARGUMENTS;
  }
  // One section may come down to a single vertex if the other has more, such as 1 against 3. A
  // section made of one closed curve is refused on either side.
  if ((bottom->getNumLoopVertices() <= 1 && top->getNumLoopVertices() <= 1) || bottom->isSingleClosedCurve() ||
      top->isSingleClosedCurve())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate blend or swept blend.");
  return ERR_SUCCESS;
}

}

Err createBlendFaces(GCurve const* path, Transport const* transport, BlendSection const* bottom,
                     BlendSection const* top, crs::Set<VertexPair> const* vertexPairs, bool createEndFaces,
                     Geometry* geom, BlendHistInfo const& histInfo, CreateSweptSolidOptions const* options) {
  if (Err const err = checkSections(path, transport, bottom, top, createEndFaces, geom)) return err;
  BlendFacesBuilder builder(path, transport, *bottom, *top, geom, histInfo, options);
  if (Err const err = builder.findSides(vertexPairs)) return err;
  if (createEndFaces)
    if (Err const err = builder.addEndFaces()) return err;
  if (Err const err = builder.addSideFaces()) return err;
  builder.updateEndEnvelopes();
  return ERR_SUCCESS;
}

Err createBlendSolidSideFaces(CurveLoop const* bottomLoop, CurveLoop const* topLoop, BlendHistInfo const& histInfo,
                              Geometry* geom, crs::Set<VertexPair> const* vertexPairs) {
  BlendSection const bottom(bottomLoop, /*trf=*/nullptr), top(topLoop, /*trf=*/nullptr);
  // Stricter than createBlendFaces: both loops need the same number of curves, even when the
  // caller gives the connections.
  if (bottom.isOpen() != top.isOpen() || bottom.getNumLoopCurves() != top.getNumLoopCurves()) return ERR_BAD_ARGUMENTS;
  crs::Set<VertexPair> defaultPairs;
  if (vertexPairs) {
    int const counts[2] = {bottom.getNumLoopVertices(), top.getNumLoopVertices()};
    // Connections that the caller gave and that don't hold up yield ERR_REFUSED, while a failure
    // to find default ones yields ERR_FAILURE.
    if (validateVertexPairSet(*vertexPairs, counts)) return ERR_REFUSED;
  } else if (createDefaultVertexMappingForBlendSections(&bottom, &top, &defaultPairs)) {
    return ERR_FAILURE;
  }
  return createBlendFaces(/*path=*/nullptr, /*transport=*/nullptr, &bottom, &top,
                          vertexPairs ? vertexPairs : &defaultPairs, /*createEndFaces=*/false, geom, histInfo,
                          /*options=*/nullptr);
}
