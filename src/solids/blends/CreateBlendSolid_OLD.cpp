/*
 * Makes a body between two closed loops of straight lines that are matched one to one by
 * direction. Each loop becomes a BlendSection_OLD with a centroid, a normal and its own copy of
 * the curves; both are turned to one direction before findLoopAlignment_OLD looks for partners.
 * BlendBuilder_OLD then makes the end faces first, because the sides project their lines onto
 * them, and after that a plane side face for each pair of lines. Each new side is joined to the
 * one before it by a ruling edge, and finally the last to the first. Envelopes are updated once,
 * when all edges are in.
 */
#include "solids/blends/CreateBlendSolid_OLD.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/construction/FaceProjections.h"
#include "history/FaceHist.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendHistInfo.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend_OLD";

namespace {

XYZ getStartTangent(GCurve const& curve) {
  XYZ tangent;
  curve.evaluate(/*normalized=*/true, 0, nullptr, nullptr, nullptr, tangent);
  return tangent;
}

class BlendSection_OLD {
 public:
  explicit BlendSection_OLD(CurveLoop const* loop);

  void orientAlong(XYZ const& dir);
  GCurve const* getCurve(int i) const { return m_pLoop->getCurves()[i].get(); }

  // Stays false for a null or open loop, a null curve, a loop without curves, or one that
  // findNormal refuses. m_pLoop isn't filled then, so getCurve needs a valid section.
  bool m_bValid = false;
  Owner<CurveLoop> m_pLoop;
  int m_numCurves = 0;
  XYZ m_normal;  // the loop runs counter-clockwise about it
  XYZ m_centroid;
  // Set for the second section only, by the search for partners.
  int m_startIndex = 0;  // of the curve that belongs to the first one of the other loop

 private:
  bool findNormal(CurveLoop const& loop);
};

BlendSection_OLD::BlendSection_OLD(CurveLoop const* loop) {
  if (!loop || loop->isOpen()) return;
  XYZ sum;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    if (!curve) return;
    // Two inner points of each curve enter the mean. For a square with corners (0, 0) and (3, 3)
    // the eight x values add up to 12, and 12 / 8 gives 1.5.
    for (double t : {1.0 / 3, 2.0 / 3}) {
      XYZ pnt;
      curve->evaluate(/*normalized=*/true, t, pnt);
      sum = sum + pnt;
    }
    ++m_numCurves;
  }
  if (m_numCurves == 0) return;
  m_centroid = sum * (1.0 / (2 * m_numCurves));
  if (!findNormal(*loop)) return;
  m_bValid = true;
  // A copy, so that orientAlong can flip it without touching the caller's loop.
  m_pLoop = loop->copy(/*keepTags=*/true);
}

// False: the loop isn't planar, or encloses no area.
bool BlendSection_OLD::findNormal(CurveLoop const& loop) {
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    XYZ start, tangent, moment;
    curve->evaluate(/*normalized=*/true, 0, start, nullptr, nullptr, tangent);
    // Each curve adds a vector whose sense tells on which side of it the centroid lies. In a
    // counter-clockwise square from (0, 0) to (3, 3) the first side runs along +x, the centroid is
    // (1.5, 1.5) away from its start, and the product points along +z, as for the other three
    // sides. A clockwise loop gives the opposite sum.
    vecCross(tangent, m_centroid - start, moment);
    m_normal = m_normal + moment;
  }
  // The sum vanishes when the contributions cancel, and then there is no normal to find.
  if (m_normal.unit()) return false;
  // Start tangents settle planarity for straight lines. A curve could still leave the plane
  // further on, but areParallelLines refuses those later.
  for (Owner<GCurve> const& curve : loop.getCurves())
    if (!vecsAreOrthogonal(getStartTangent(*curve), m_normal)) return false;
  return true;
}

// A section that holds the direction stays as it is.
void BlendSection_OLD::orientAlong(XYZ const& dir) {
  if (vecsAreOrthogonal(dir, m_normal) || vecDot(dir, m_normal) > 0) return;
  // Loop and normal turn together, so that the loop still runs counter-clockwise about m_normal.
  m_pLoop->flip();
  m_normal = -m_normal;
}

// A curve that isn't a GLine fails here, which limits the whole builder to straight sides.
bool areParallelLines(GCurve const* a, GCurve const* b) {
  auto const *const lineA = dynamic_cast<GLine const*>(a), *const lineB = dynamic_cast<GLine const*>(b);
  return lineA && lineB && vecsAreParallel(lineA->getVec(), lineB->getVec()) == 1;
}

// How far the second loop must be shifted for each line to meet a parallel one.
Err findLoopAlignment_OLD(CurveLoop const& loop1, CurveLoop const& loop2, int* shift) {
  int const n = loop2.numCurves();
  for (int s = 0; s < n; ++s) {
    int i = 0;
    while (i < loop1.numCurves() && areParallelLines(loop1.getCurves()[i].get(), loop2.getCurves()[(s + i) % n].get()))
      ++i;
    if (i < loop1.numCurves()) continue;
    *shift = s;
    return ERR_SUCCESS;
  }
  return ERR_NONE_FOUND;
}

// Null: the two lines span no plane.
Face* createBlendSideFace_OLD(GCurve const* top, GCurve const* bottom, FaceHist const& hist, Geometry* geometry) {
  XYZ topMiddle, bottomMiddle, bottomStart, topStart;
  top->evaluate(/*normalized=*/true, 0.5, topMiddle);
  bottom->evaluate(/*normalized=*/true, 0.5, bottomMiddle);
  top->getEnd(0, topStart);
  bottom->getEnd(0, bottomStart);
  // This surface is a temporary that only tells whether both lines lie in one plane.
  if (RuledSurf(bottom, bottomStart, top, topStart).getGeomType() != RuledSurf::RuledSurfPlane) return nullptr;
  // x follows the top line and up leads from middle to middle. z = x × up becomes the normal, and
  // y = z × x is at right angles to x even when the side leans.
  XYZ x = getStartTangent(*top), up = topMiddle - bottomMiddle, y, z;
  if (x.unit() || up.unit() || vecsAreParallel(x, up)) return nullptr;
  vecCross(x, up, z);
  if (z.unit()) return nullptr;
  vecCross(z, x, y);
  return new Face(&hist, new Plane(x, y, z, bottomMiddle), geometry, /*normalFlipped=*/false);
}

// Entry 0 of each pair belongs to the bottom, which is the first section, entry 1 to the top.
class BlendBuilder_OLD {
 public:
  BlendBuilder_OLD(BlendSection_OLD const& first, BlendSection_OLD const& second, Geometry* geometry)
      : m_first(first), m_second(second), m_geom(geometry) {}

  void addEndFaces();
  Err addSides();

 private:
  // What a line of the first section and its partner make.
  struct Side {
    // Taken from the bottom line; that of its partner plays no part.
    int tag = -1;
    EdgeLoop* loop = nullptr;
    XYZ starts[2], ends[2];
  };
  // The image of a profile curve on its end face.
  struct Image {
    Arr<double[2]> uvs;
    bool isArc = false;
  };

  Face* addEndFace(FaceHistType type, Plane* plane);
  Err addSide(GCurve const* bottom, GCurve const* top);
  Err addProfileEdge(int end, Image const& image, Side const& side);
  Err addEdgeBetween(Side const& before, Side const& side, XYZ const* pnts, int olderTag);
  void deleteLoops();

  BlendSection_OLD const& m_first;
  BlendSection_OLD const& m_second;
  Geometry* m_geom;
  BlendHistInfo m_histInfo;
  Face* m_endFaces[2] = {nullptr, nullptr};
  Arr<Side> m_sides;
};

Face* BlendBuilder_OLD::addEndFace(FaceHistType type, Plane* plane) {
  FaceHist const hist(type, -1, -1);
  auto* const face = new Face(&hist, plane, m_geom, /*normalFlipped=*/false);
  face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  return face;
}

void BlendBuilder_OLD::addEndFaces() {
  XYZ const x = getStartTangent(*m_second.getCurve(0)), normal = m_second.m_normal;
  XYZ y;
  vecCross(normal, x, y);
  m_endFaces[1] = addEndFace(m_histInfo.m_topEndFaceType, new Plane(x, y, normal, m_second.m_centroid));
  // Turning both x and the normal round keeps the frame right-handed, since (-x) × y = -normal.
  // The two end faces look away from each other.
  m_endFaces[0] = addEndFace(m_histInfo.m_bottomEndFaceType, new Plane(-x, y, -normal, m_first.m_centroid));
}

Err BlendBuilder_OLD::addSides() {
  int const n = m_first.m_numCurves;
  for (int i = 0; i < n; ++i)
    if (Err const err = addSide(m_first.getCurve(i), m_second.getCurve((m_second.m_startIndex + i) % n))) return err;
  // For n = 4 the loop above has made the rulings 0-1, 1-2 and 2-3. The remaining one, 3-0, needs
  // both the last and the first side; it runs along the ends of side 3, and side 0 counts as the
  // older.
  if (Err const err = addEdgeBetween(m_sides.back(), m_sides.front(), m_sides.back().ends, m_sides.front().tag))
    return err;
  for (Face* face : m_endFaces) face->updateEnvelope(/*updateLoops=*/true);
  for (Side const& side : m_sides) side.loop->getFace()->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

Err BlendBuilder_OLD::addSide(GCurve const* bottom, GCurve const* top) {
  Side side;
  side.tag = bottom->getTag();
  Image images[2];
  GCurve const* const curves[2] = {bottom, top};
  // Both images are made before the side face, so a line that can't be projected leaves no side
  // face behind for this pair.
  for (int end : {1, 0}) {
    Face const* const face = m_endFaces[end];
    Arr<double[2]>& uvs = images[end].uvs;
    if (projectCrvToUvsOnFace(face, curves[end], -m_second.m_normal, m_geom->getTessEpsCntrl(), &uvs,
                              /*curveParams=*/nullptr, &images[end].isArc) ||
        uvs.size() < 2) {
      // The current side has no loop yet and isn't in m_sides, so only the end faces and the
      // earlier sides lose theirs.
      deleteLoops();
      return ERR_FAILURE;
    }
    // The corners are evaluated from the projected points and not taken from the line, so that the
    // rulings end where the profile edges do.
    face->evaluate(uvs.front(), side.starts[end]);
    face->evaluate(uvs.back(), side.ends[end]);
  }

  Face* const face = createBlendSideFace_OLD(top, bottom, FaceHist(m_histInfo.m_sideFaceType, side.tag, -1), m_geom);
  if (!face) return ERR_FAILURE;
  side.loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  // The top comes first because addEdgeBetween counts on the top edge being the first in the loop
  // of the side.
  for (int end : {1, 0})
    if (Err const err = addProfileEdge(end, images[end], side)) return err;
  m_sides.append(side);
  if (m_sides.size() == 1) return ERR_SUCCESS;
  Side const& before = m_sides[m_sides.size() - 2];
  return addEdgeBetween(before, side, side.starts, before.tag);
}

// Along the end face, whose loop runs backwards at the bottom.
Err BlendBuilder_OLD::addProfileEdge(int end, Image const& image, Side const& side) {
  EdgeHist const hist(m_histInfo.m_profileEdgeType, side.tag, end == 0 ? 1 : 0, -1);
  auto* const edge =
      new Edge(m_geom, &hist, m_endFaces[end], side.loop->getFace(), /*flip=*/false, /*is3DArc=*/image.isArc);
  int const n = image.uvs.size();
  // Bottom points go in from last to first, for n = 3 in the order 2, 1, 0. In the loop of the
  // side the top edge thus runs one way and the bottom edge back.
  for (int i = 0; i < n; ++i) {
    Err const err = edge->addEdgePnt(/*side=*/0, image.uvs[end == 0 ? n - 1 - i : i], /*updateEnvelopes=*/false,
                                     /*ignored=*/false, /*startFresh=*/false);
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  }
  EdgeLoop* const endLoop = m_endFaces[end]->getFirstLoop();
  // Bottom edges go to the front and top edges to the back. With four sides the bottom loop ends
  // up as 3, 2, 1, 0 and the top loop as 0, 1, 2, 3.
  if (end == 0 && endLoop->first()) {
    edge->insertBefore(endLoop->first(), m_endFaces[end], /*updateEnvelopes=*/false);
  } else {
    endLoop->append(edge, /*updateEnvelopes=*/false);
  }
  side.loop->append(edge, /*updateEnvelopes=*/false);
  return ERR_SUCCESS;
}

// Only the side that was there first must have a tag.
Err BlendBuilder_OLD::addEdgeBetween(Side const& before, Side const& side, XYZ const* pnts, int olderTag) {
  // With four sides, 0, 1 and 2 each serve as the older one and can't have the tag -1, while side
  // 3 may. The history of a ruling consists of the two tags, so they must differ.
  if (before.tag == side.tag || olderTag == -1) return A_FAIL(ERR_FAILURE, 8, "Inconsistency in createBlendSurfaces");
  Face *const face = side.loop->getFace(), *const faceBefore = before.loop->getFace();
  EdgeHist const hist(m_histInfo.m_rulingEdgeType, before.tag, side.tag, -1);
  auto* const edge = new Edge(m_geom, &hist, face, faceBefore, /*flip=*/false, /*is3DArc=*/false);
  Err const err = edge->add2EdgePnts(pnts[1], pnts[0], /*updateEnvelopes=*/false);
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  // In the later side the ruling goes right behind the top edge, in the side before it to the end.
  // Each side so gets the order top, start ruling, bottom, end ruling, even side 0, whose start
  // ruling comes last of all.
  edge->insertAfter(side.loop->first(), face, /*updateEnvelopes=*/false);
  before.loop->append(edge, /*updateEnvelopes=*/false);
  return ERR_SUCCESS;
}

void BlendBuilder_OLD::deleteLoops() {
  for (Side const& side : m_sides) side.loop->getFace()->deleteLoop(side.loop);
  for (Face* face : m_endFaces) face->deleteLoop(face->getFirstLoop());
}

}

Err createBlendSolid_OLD(CurveLoop const* first, CurveLoop const* second, Geometry* geometry) {
  BlendSection_OLD firstSection(first), secondSection(second);
  if (!geometry || !firstSection.m_bValid || !secondSection.m_bValid ||
      firstSection.m_numCurves != secondSection.m_numCurves)
    return ERR_BAD_ARGUMENTS;
  XYZ const dir = secondSection.m_centroid - firstSection.m_centroid;
  // Flipping reverses the lines and their order, so both sections must be turned before partners
  // are sought.
  firstSection.orientAlong(dir);
  secondSection.orientAlong(dir);
  if (Err const err = findLoopAlignment_OLD(*firstSection.m_pLoop, *secondSection.m_pLoop, &secondSection.m_startIndex))
    return err;
  BlendBuilder_OLD builder(firstSection, secondSection, geometry);
  builder.addEndFaces();
  return builder.addSides();
}
