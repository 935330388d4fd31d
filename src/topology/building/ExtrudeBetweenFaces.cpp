// The surface that a closed profile sweeps on its way from one face to another.
#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/ArcConstruction.h"
#include "curves/CurveCast.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/construction/FaceFromCurves.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "geomops/shells/GapEdgeChooser.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/edgeCrossings/EdgesMeet.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/building/RemoveBadLoops.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "Geometry";

namespace {

bool areParallelPlanes(Face const* first, Face const* second) {
  if (!first->isPlanar() || !second->isPlanar()) return false;
  UV const uv(0, 0);
  XYZ pnt, normals[2];
  first->evaluate(uv, pnt, nullptr, nullptr, normals[0]);
  second->evaluate(uv, pnt, nullptr, nullptr, normals[1]);
  return vecsAreParallel(normals[0], normals[1]) != 0;
}

// An arc through rounded points leans by a trace against the direction, and would sweep no cylinder along it. This one goes
// through the same points, seen along the direction. Null where the arc is square to it already, or leans on purpose.
Owner<GArc> makeSquareArc(GCurve const& curve, double const* direction, double vertexTol) {
  auto const* const arc = curveCast<GArc>(&curve);
  if (!arc || !direction) return nullptr;
  XYZ normal, start;
  arc->getVecs(nullptr, nullptr, normal, nullptr);
  if (vecsAreParallelExact(normal, direction) || !vecsAreParallelApprox(normal, direction)) return nullptr;
  arc->evaluate(/*normalized=*/true, 0, start);
  auto const getPntAtStartLevel = [&](double t) {
    XYZ pnt, across;
    arc->evaluate(/*normalized=*/true, t, pnt);
    vecDecompose(pnt - start, direction, /*along=*/nullptr, across);
    return start + across;
  };
  Owner<GArc> square(create3PntArc(start, getPntAtStartLevel(1), getPntAtStartLevel(0.5)));
  if (!square) return nullptr;
  for (double t : {0.25, 0.75}) {
    double shift = 0;
    if (square->projectPoint(getPntAtStartLevel(t), /*foot=*/nullptr, /*t=*/nullptr, /*normalized=*/false, &shift) ||
        shift > 0.01 * vertexTol) {
      return nullptr;
    }
  }
  square->setTag(curve.getTag());
  return square;
}

// What all new faces and edges of an extrusion get.
struct ExtrusionAttributes {
  int faceKey, edgeKey;
  ElementId gStyleId, materialId;  // -1: left unset

  void apply(GNode* node) const {
    if (gStyleId != -1) node->setGStyleId(gStyleId);
  }
};

// Makes one side face for each curve. The first cap keeps the curves in the order of the loop, the second holds them
// reversed.
//
// The loop of a side face: the edge at the first cap, the side edge at the start of the curve, the edge at the second cap,
// the side edge at the end. A side edge runs from the first cap to the second, and has the face of the later curve on side 0.
class SideFaces {
 public:
  SideFaces(Geometry& geom, Face* first, Face* second, double const* direction, ExtrusionAttributes const& attributes)
      : m_geom(geom),
        m_caps{first, second},
        m_direction(direction),
        m_isStraight(direction || areParallelPlanes(first, second)),
        m_attributes(attributes) {
    GeomGenerator const* const generator = geom.getCurGeomGenerator();
    m_flipsHists = generator && generator->flipEdgeHistoriesForMirror();
  }

  Err build(CurveLoop const& profile, Arr<EdgeLoop*>* newLoops, bool moreLoopsFollow, bool isOnlyLoop) {
    for (int cap : {0, 1}) {
      m_capLoops[cap] = m_caps[cap]->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
      if (newLoops) newLoops->append(m_capLoops[cap]);
    }
    int const numCurves = profile.numCurves();
    for (int i = 0; i < numCurves; ++i) {
      if (numCurves == 1) return A_FAIL(ERR_FAILURE, 5, "Only one curve in CurveLoop.");
      GCurve const& given = *profile.getCurves()[i];
      if (given.isTooShort()) {
        return A_FAIL(ERR_FAILURE, 5, "Unacceptably short curve in Geometry::extrudeFromFaceToFace.");
      }
      Owner<GArc> const square = makeSquareArc(given, m_direction, m_geom.getVertexTol());
      GCurve const& curve = square ? *square : given;
      if (findImages(curve)) return giveUp(newLoops);
      if (Err const err = addSideFace(curve)) return err;
      if (Err const err = addCapEdges(curve.getTag())) return err;
      if (i > 0) {
        XYZ const ends[2] = {getCapPnt(0, 0), getCapPnt(1, 0)};
        if (Err const err = addSideEdge(i - 1, i, profile, ends)) return err;
      }
      if (i == numCurves - 1) {
        XYZ const ends[2] = {getCapPnt(0, m_uvs[0].size() - 1), getCapPnt(1, m_uvs[1].size() - 1)};
        if (Err const err = addSideEdge(i, 0, profile, ends)) return err;
      }
    }
    for (int cap : {0, 1}) {
      if (m_caps[cap]->isPlanar()) continue;
      bool const meet = doImagesMeet(cap) && (joinImages(cap, /*mustComeBack=*/true) || meetsAtPole(cap) ||
                                              (isOnlyLoop && divideAtTip(cap)));
      if (!meet) {
        return A_FAIL(giveUp(newLoops), 5, "Images of adjacent curves do not meet in Geometry::extrudeFromFaceToFace.");
      }
    }
    return finish(newLoops, moreLoopsFollow);
  }

 private:
  // On both caps. An image on the wrong side of a column is sought again against the direction.
  Err findImages(GCurve const& curve) {
    for (int cap : {0, 1}) {
      if (findImageEitherWay(cap, curve)) return ERR_FAILURE;
    }
    if (!isColumnOnWrongSide()) return ERR_SUCCESS;
    return findImage(getColumnSeenFromBehind(), curve, -XYZ(m_direction)) || isColumnOnWrongSide() ? ERR_FAILURE
                                                                                                   : ERR_SUCCESS;
  }

  Err findImageEitherWay(int cap, GCurve const& curve) {
    if (!findImage(cap, curve, m_direction)) return ERR_SUCCESS;
    // The image of a curve as wide as the column may lead round the back.
    return isColumn(cap) ? findImage(cap, curve, -XYZ(m_direction)) : ERR_FAILURE;
  }

  Err findImage(int cap, GCurve const& curve, double const* direction) {
    Surface const& surface = *m_caps[cap]->getSurface();
    // The image may start on the seam of a column that is one face, and go on across it.
    Envelope envelope;
    bool const isWholeTurn =
        isColumn(cap) && !surface.getEnvelope(&envelope) && envelope[1][0] - envelope[0][0] > TWO_PI - DOUBLE_EPS;
    Owner<Surface> const endless = isWholeTurn ? surface.copy(/*copyEnvelope=*/false) : nullptr;
    if ((endless ? *endless : surface)
            .projectCurve(&curve, /*range=*/nullptr, direction, m_geom.getTessEpsCntrl(), &m_uvs[cap],
                          /*params=*/nullptr, &m_isArc[cap])) {
      return ERR_FAILURE;
    }
    return m_uvs[cap].size() < 2 ? ERR_FAILURE : ERR_SUCCESS;
  }

  // Where a line of projection only touches a column, the image sets out against the direction. That leads to the wrong side of
  // the column from which the direction runs to the other cap.
  int getColumnSeenFromBehind() const {
    bool const leadsToSecond = vecDot(getCapPnt(1, 0) - getCapPnt(0, 0), m_direction) > 0;
    return isColumn(0) && (leadsToSecond || !isColumn(1)) ? 0 : 1;
  }

  bool isColumn(int cap) const { return m_direction && m_caps[cap]->getSurface()->surfaceType() == SURF_TYPE_CYLSURF; }

  // On the right side both caps look out of the body, or both into a gap that it bridges.
  bool isColumnOnWrongSide() const {
    if (!isColumn(0) && !isColumn(1)) return false;
    double along[2];
    for (int cap : {0, 1}) {
      XYZ pnt, normal;
      m_caps[cap]->evaluate(m_uvs[cap][m_uvs[cap].size() / 2], pnt, nullptr, nullptr, normal);
      along[cap] = vecDot(normal, m_direction);
    }
    return along[0] * along[1] > TENTH_DEGREE * vecDot(m_direction, m_direction);
  }

  // The faces get rid of the new loops.
  Err giveUp(Arr<EdgeLoop*>* newLoops) {
    for (EdgeLoop* loop : m_capLoops) m_sideLoops.append(loop);
    removeBadLoops(m_sideLoops, newLoops);
    return ERR_NOT_APPLICABLE;
  }

  XYZ getCapPnt(int cap, int i) const {
    XYZ pnt;
    m_caps[cap]->evaluate(m_uvs[cap][i], pnt);
    return pnt;
  }

  // --- Side faces

  Err addSideFace(GCurve const& curve) {
    FaceHist const hist(ExtrusionOfCurve, curve.getTag(), m_attributes.faceKey);
    Face* face = nullptr;
    bool isDegenerate = false;
    Err const err = m_isStraight ? makeStraightFace(curve, hist, &face, &isDegenerate) : makeRuledFace(hist, &face);
    if (err) return err;
    if (!face) return A_FAIL(ERR_FAILURE, 5, "Cannot make extruded face.");

    if (isDegenerate) m_degenerateFaces.append(face);
    m_attributes.apply(face);
    if (m_attributes.materialId != -1) face->setRenderStyleId(m_attributes.materialId);
    m_sideFaces.append(face);
    m_sideLoops.append(face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false));
    return ERR_SUCCESS;
  }

  // Swept along the line between the caps. Where these meet, only the direction tells which way.
  Err makeStraightFace(GCurve const& curve, FaceHist const& hist, Face** face, bool* isDegenerate) {
    XYZ const start = getCapPnt(0, 0), end = getCapPnt(1, 0);
    GLine line(start, end);
    *isDegenerate = vecDist(start, end) <= m_geom.getVertexTol();
    if (*isDegenerate) {
      if (!m_direction) return A_FAIL(ERR_FAILURE, 5, "Degenerate case in extrudeFromFaceToFace.");
      (void)line.changeVec(m_direction);
    }
    *face = createFaceFromCurves(&line, &curve, &hist, &m_geom, /*generator=*/nullptr);
    return ERR_SUCCESS;
  }

  // Between the images of the curve on the caps.
  Err makeRuledFace(FaceHist const& hist, Face** face) {
    Owner<GCurve> images[2];
    for (int cap : {0, 1}) {
      if (Err const err = makeImage(cap, images[cap])) return err;
    }
    if (!images[0] && !images[1]) return ERR_SUCCESS;
    Err err = ERR_SUCCESS;
    bool runsAgainstSweep = false;
    Owner<Surface> surface =
        createRuledSurf_DEPRECATED(images[0].get(), images[1].get(), /*point1=*/nullptr, /*point2=*/nullptr,
                                   /*envelope=*/false, &err, /*type=*/nullptr, &runsAgainstSweep);
    if (err == ERR_SINGULAR) {
      return A_FAIL(ERR_SINGULAR, 5, "Cannot make extruded face: a singular ruled surface would result.");
    }
    if (!err && surface) *face = new Face(&hist, surface.release(), &m_geom, /*normalFlipped=*/!runsAgainstSweep);
    return ERR_SUCCESS;
  }

  Err makeImage(int cap, Owner<GCurve>& image) const {
    Edge edge(/*geom=*/nullptr, /*hist=*/nullptr, m_caps[cap], /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
    for (double const* uv : m_uvs[cap]) {
      if (edge.addEdgePnt(0, uv, /*updateEnvelopes=*/false, /*ignored=*/true, /*startFresh=*/false)) {
        return A_FAIL(ERR_FAILURE, 5,
                      "Edge::addEdgePnt failed in Geometry::extrudeFromFaceToFace for a temporary edge.");
      }
    }
    edge.set3DArc(m_isArc[cap]);
    image = edge.convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                              /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    return ERR_SUCCESS;
  }

  // --- Edges

  Err addCapEdges(int curveId) {
    for (int cap : {0, 1}) {
      EdgeHist const hist(CurveProjection, curveId, cap, m_attributes.edgeKey);
      auto* const edge =
          new Edge(&m_geom, &hist, m_caps[cap], m_sideFaces.back(), /*flip=*/false, /*is3DArc=*/m_isArc[cap]);
      m_attributes.apply(edge);
      Edge* const first = m_capLoops[cap]->first();
      if (cap == 1 && first) {
        edge->insertBefore(first, m_caps[cap], /*updateEnvelopes=*/true);
      } else {
        m_capLoops[cap]->append(edge, /*updateEnvelopes=*/true);
      }
      m_sideLoops.back()->append(edge, /*updateEnvelopes=*/true);

      int const numPnts = m_uvs[cap].size();
      for (int i = 0; i < numPnts; ++i) {
        bool const isLast = i == numPnts - 1;
        Err const err = edge->addEdgePnt(0, m_uvs[cap][cap == 0 ? i : numPnts - 1 - i], /*updateEnvelopes=*/isLast,
                                         /*ignored=*/!isLast, /*startFresh=*/false);
        if (err == ERR_SINGULAR) return ERR_FAILURE;
        if (err) return A_FAIL(ERR_TOPOLOGY, 5, "Edge::addEdgePnt failed in Geometry::extrudeFromFaceToFace.");
      }
      edge->set3DArc(m_isArc[cap]);
    }
    return ERR_SUCCESS;
  }

  // Where one curve ends and the next begins.
  Err addSideEdge(int before, int after, CurveLoop const& profile, XYZ const (&ends)[2]) {
    int const idBefore = profile.getCurves()[before]->getTag(), idAfter = profile.getCurves()[after]->getTag();
    // The id that was noted first counts: that of the earlier curve.
    int const notedId = after == 0 ? idAfter : idBefore;
    if (notedId == -1 || idBefore == idAfter) {
      return A_FAIL(ERR_FAILURE, 5, "Bad curve ids in Geometry::extrudeFromFaceToFace.");
    }
    EdgeHist const hist(CurveProjConnection, m_flipsHists ? idAfter : idBefore, m_flipsHists ? idBefore : idAfter,
                        m_attributes.edgeKey);
    auto* const edge =
        new Edge(&m_geom, &hist, m_sideFaces[after], m_sideFaces[before], /*flip=*/false, /*is3DArc=*/false);
    m_attributes.apply(edge);
    Err const err = edge->add2EdgePnts(ends[0], ends[1], /*updateEnvelopes=*/false);
    if (err == ERR_SINGULAR) {
      m_geom.removeEdge(edge);
      return ERR_FAILURE;
    }
    if (err) return A_FAIL(ERR_TOPOLOGY, 5, "Edge::add2EdgePnts failed in Geometry::extrudeFromFaceToFace.");
    edge->insertAfter(m_sideLoops[after]->first(), m_sideFaces[after], /*updateEnvelopes=*/true);
    m_sideLoops[before]->append(edge, /*updateEnvelopes=*/true);
    return ERR_SUCCESS;
  }

  // --- Round caps, onto which each curve is projected by itself

  // A line meets a column twice, so that neighbours may have gone to opposite sides. Gaps too short for an edge pass: those
  // come from rounded profiles.
  bool doImagesMeet(int cap) const {
    Face const* const face = m_caps[cap];
    for (ConstEdgeLoopIter it(m_capLoops[cap]); !it.isDone(); it.increment()) {
      UV end, start;
      it.data()->prev(face)->getEndUV(0, 1, end);
      it.data()->getEndUV(0, 0, start);
      XYZ endPnt, startPnt;
      face->evaluate(end, endPnt);
      face->evaluate(start, startPnt);
      if (vecDist(endPnt, startPnt) > m_geom.getTessEpsCntrl().getShortCurveTol()) return false;
    }
    return true;
  }

  // Neighbours may lie whole turns apart, and an image may leave its turn on the way. Here each point follows the one before
  // it. Around a column or a pole the loop doesn't come back to its first turn.
  bool joinImages(int cap, bool mustComeBack) {
    Surface const& surface = *m_caps[cap]->getSurface();
    Arr<double*> pnts;
    for (EdgeLoopIter it(m_capLoops[cap]); !it.isDone(); it.increment()) {
      for (int i = 0; i < it.data()->numPnts(); ++i) pnts.append(it.data()->getPnt(i)[0]);
    }
    Arr<UV> joined;
    UV uv(pnts[0]);
    for (double const* pnt : pnts) {
      UV const before = uv;
      uv = UV(pnt);
      moveUVBeside(surface, before, uv);
      joined.append(uv);
    }
    moveUVBeside(surface, pnts[0], uv);
    if (mustComeBack && !(uv == joined.back())) return false;
    for (int i = 0; i < pnts.size(); ++i) std::copy_n(&joined[i].u, 2, pnts[i]);
    return true;
  }

  // A loop may jump where it passes a pole. A column has none.
  bool meetsAtPole(int cap) const {
    if (isColumn(cap)) return false;
    Face const* const face = m_caps[cap];
    for (ConstEdgeLoopIter it(m_capLoops[cap]); !it.isDone(); it.increment()) {
      if (!twoEdgesMeetOnFace(it.data()->prev(face), it.data(), face, m_geom.getTessEpsCntrl(), GVW_SILENT))
        return false;
    }
    return true;
  }

  // A loop around the tip of a cone has to jump by a turn, unless two faces meet there. Further loops wouldn't know in which
  // they lie.
  bool divideAtTip(int cap) {
    return m_caps[cap]->getSurface()->surfaceType() == SURF_TYPE_CONESURF && joinImages(cap, /*mustComeBack=*/false) &&
           !fixSingleFacePeriodicityGaps(&m_geom, m_caps[cap], /*allowSplitting=*/true);
  }

  Err finish(Arr<EdgeLoop*>* newLoops, bool moreLoopsFollow) {
    if (!moreLoopsFollow || !m_degenerateFaces.empty()) {
      for (Face* cap : m_caps) cap->updateEnvelopeOptimizeLoopChains(newLoops);
    }
    for (Face* face : m_sideFaces) face->updateEnvelopeOptimizeLoopChains(newLoops);
    for (Face* face : m_degenerateFaces) {
      bool isRemoved = false;
      if (fixFaceDegeneracies(&m_geom, face, /*version=*/1, /*keepUniformLoops=*/false, /*splitIntoFaces=*/true,
                              &isRemoved)) {
        return A_FAIL(ERR_TOPOLOGY, 5, "fixFaceDegeneracies failed in Geometry::extrudeFromFaceToFace.");
      }
    }
    return ERR_SUCCESS;
  }

  Geometry& m_geom;
  Face* const m_caps[2];
  double const* const m_direction;
  bool const m_isStraight;
  bool m_flipsHists;
  ExtrusionAttributes const& m_attributes;

  EdgeLoop* m_capLoops[2];
  Arr<Face*> m_sideFaces;  // by curve, as their loops
  Arr<EdgeLoop*> m_sideLoops;
  Arr<Face*> m_degenerateFaces;
  // The present curve on both caps.
  Arr<double[2]> m_uvs[2];
  bool m_isArc[2] = {false, false};
};

Err extrude(Geometry& geom, Face* first, Face* second, double const* direction, CurveLoop const* loop,
            Arr<EdgeLoop*>* newLoops, ExtrusionAttributes const& attributes, bool moreLoopsFollow, bool isOnlyLoop) {
  if (newLoops) newLoops->clear();
  if (!first || !second || !loop || loop->isOpen()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Geometry::extrudeFromFaceToFace.");
  }
  return SideFaces(geom, first, second, direction, attributes).build(*loop, newLoops, moreLoopsFollow, isOnlyLoop);
}

}

Err Geometry::extrudeFromFaceToFace(Face* first, Face* second, double const* direction, CurveLoop const* loop,
                                    Arr<EdgeLoop*>* newLoops, int faceKey, int edgeKey, ElementId gStyleId,
                                    ElementId materialId, bool moreLoopsFollow) {
  return extrude(*this, first, second, direction, loop, newLoops, {faceKey, edgeKey, gStyleId, materialId},
                 moreLoopsFollow, /*isOnlyLoop=*/!moreLoopsFollow);
}

Err Geometry::arcExtrudeFromFaceToFace(Face* first, Face* second, double const* direction, CurveLoop const* loop,
                                       Arr<EdgeLoop*>*, int faceKey, int edgeKey, ElementId gStyleId,
                                       ElementId materialId) {
  return extrudeFromFaceToFace(first, second, direction, loop, /*newLoops=*/nullptr, faceKey, edgeKey, gStyleId,
                               materialId);
}

Err Geometry::extrudeCurveLoopsBetweenFaces(Face* first, Face* second, double const* direction,
                                            OwnerArr<CurveLoop> const& loops, int faceKey, int edgeKey,
                                            Arr<EdgeLoop*>* firstLoops, Arr<EdgeLoop*>* secondLoops, ElementId gStyleId,
                                            ElementId materialId) {
  Arr<EdgeLoop*> newLoops;
  for (int i = 0; i < loops.size(); ++i) {
    Err const err = extrude(*this, first, second, direction, loops[i], firstLoops || secondLoops ? &newLoops : nullptr,
                            {faceKey, edgeKey, gStyleId, materialId}, /*moreLoopsFollow=*/false,
                            /*isOnlyLoop=*/loops.size() == 1);
    // Only a failure of the first loop may have left the geometry as it was.
    if (err) return i == 0 && err == ERR_FAILURE ? ERR_FAILURE : ERR_TOPOLOGY;
    if (firstLoops) firstLoops->append(newLoops[0]);
    if (secondLoops) secondLoops->append(newLoops[1]);
  }
  return ERR_SUCCESS;
}
