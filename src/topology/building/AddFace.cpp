// New faces on a surface, bounded by curves.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/construction/FaceProjections.h"
#include "geomops/shells/GapEdgeChooser.h"
#include "history/GeomGenerator.h"
#include "history/GeomTable.h"
#include "history/HistTypes.h"
#include "surfaces/Surface.h"
#include "topology/building/LentLoop.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

namespace {

using EdgeCurves = crs::Map<Edge*, GCurve*, CompareGNodesByTags>;

// How the edges of a new face come about.
struct EdgeRules {
  EdgeHist hist;  // the id of the curve goes into its second number
  bool useHist;   // else new edges have no tag, or that of their curve
  bool useCurveIdsAsTags;
  double const* projectionDir;
  crs::Map<int, Edge*> const* edgesById;
  EdgeCurves* edgeCurves;
};

// Makes the loops of a new face. Curves that another face has already turned into edges share these.
class BoundaryBuilder {
 public:
  BoundaryBuilder(Geometry& geom, Face& face, EdgeRules const& rules)
      : m_geom(geom), m_generator(geom.getCurGeomGenerator()), m_face(face), m_rules(rules) {
    if (m_generator) m_table = m_generator->getGeomTableForWrite();
  }

  Err addLoop(CurveLoop const& curves) {
    EdgeLoop* const loop = m_face.addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    for (Owner<GCurve> const& curve : curves.getCurves()) {
      if (Err const err = addCurve(*curve, *loop)) return err;
    }
    return ERR_SUCCESS;
  }

  // Takes the edges off the face. Those that have no other face go.
  void undo() {
    for (Edge* edge : m_newEdges) {
      if (m_rules.edgeCurves) m_rules.edgeCurves->erase(edge);
      bool const isTagOfOther = m_table && m_table->getGNode(edge->getTag()) != edge;
      if (isTagOfOther) edge->setTag(-1);
    }
    while (EdgeLoop* const loop = m_face.getFirstLoop()) {
      if (removeLoopFromFace(loop, &m_geom)) return;
    }
    if (!m_unlinked) return;
    m_unlinked->setFace(m_unlinked->getSide(&m_face), nullptr);
    if (!m_unlinked->m_face[0] && !m_unlinked->m_face[1]) m_geom.removeEdge(m_unlinked);
  }

 private:
  Err addCurve(GCurve& curve, EdgeLoop& loop) {
    bool isArc = false;
    if (projectCrvToUvsOnFace(&m_face, &curve, m_rules.projectionDir, m_geom.getTessEpsCntrl(), &m_uvs,
                              /*curveParams=*/nullptr, &isArc)) {
      return A_FAIL(ERR_FAILURE, 5, "projectCrvToUvsOnFace failed in Geometry::addFace.");
    }
    m_unlinked = findEdgeToShare(curve.getTag(), isArc);
    if (m_unlinked) {
      if (Err const err = shareEdge(*m_unlinked)) return err;
    } else {
      m_unlinked = makeEdge(curve.getTag(), isArc);
      for (double const* uv : m_uvs) {
        if (Err const err = m_unlinked->addEdgePnt(0, uv, /*updateEnvelopes=*/false, /*ignored=*/false,
                                                   /*startFresh=*/false)) {
          return err;
        }
      }
    }
    if (m_rules.edgeCurves) (*m_rules.edgeCurves)[m_unlinked] = &curve;
    m_unlinked->set3DArc(isArc);
    loop.append(m_unlinked, /*updateEnvelopes=*/true);
    m_unlinked = nullptr;
    return ERR_SUCCESS;
  }

  // --- Edges of earlier faces

  Edge* findEdgeToShare(int curveId, bool isArc) {
    Edge* const edge = findEdgeOfCurve(curveId);
    if (!edge) return nullptr;
    Face* other = nullptr;
    bool const fits = edge->is3DArc() == isArc && edge->numPnts() == m_uvs.size() && edge->isSingleSided(&other);
    // An edge stands only once in the rings of a face.
    if (!fits || other == &m_face) return A_FAIL(nullptr, 8, "Existing edge is invalid");
    return edge;
  }

  Edge* findEdgeOfCurve(int curveId) {
    if (m_rules.edgesById) {
      auto const found = m_rules.edgesById->find(curveId);
      return found == m_rules.edgesById->end() ? nullptr : found->second;
    }
    if (!m_rules.useCurveIdsAsTags || !m_table || curveId == -1) return nullptr;
    return dynamic_cast<Edge*>(m_table->getGNodeNonConst(curveId));
  }

  // The points must be the same in space, in one order or the other.
  Err shareEdge(Edge& edge) {
    int const otherSide = edge.m_face[0] ? 0 : 1, side = 1 - otherSide;
    edge.setFace(side, &m_face);

    int const numPnts = m_uvs.size();
    bool const isReversed = isSamePnt(edge, otherSide, 0, numPnts - 1);
    if (!isReversed && !isSamePnt(edge, otherSide, 0, 0)) return A_FAIL(ERR_FAILURE, 8, "Edge points are inconsistent");
    m_pnts.clear();
    for (int i = 0; i < numPnts; ++i) {
      int const uvIdx = isReversed ? numPnts - 1 - i : i;
      if (!isSamePnt(edge, otherSide, i, uvIdx)) return A_FAIL(ERR_FAILURE, 8, "Edge points are inconsistent");
      m_pnts.append(edge.getPnt(i)).set(side, m_uvs[uvIdx]);
    }
    edge.setEdgePnts(m_pnts, /*updateEnvelopes=*/false);
    return ERR_SUCCESS;
  }

  bool isSamePnt(Edge const& edge, int side, int pntIdx, int uvIdx) const {
    XYZ onOther, onNew;
    edge.getFace(side)->evaluate(edge.getPnt(pntIdx)[side], onOther);
    m_face.evaluate(m_uvs[uvIdx], onNew);
    return vecDist(onOther, onNew) < m_geom.getVertexTol();
  }

  // --- New edges

  Edge* makeEdge(int curveId, bool isArc) {
    bool const needsId = m_rules.useHist || m_rules.useCurveIdsAsTags;
    if (needsId && curveId == -1) A_WARN(8, "Curves passed into addFace must have id");
    EdgeHist hist = m_rules.hist;
    hist.getKeys()[1] = curveId;
    auto* const edge =
        new Edge(&m_geom, m_rules.useHist ? &hist : nullptr, &m_face, /*face1=*/nullptr, /*flip=*/false, isArc);
    m_newEdges.append(edge);
    if (m_rules.useCurveIdsAsTags) tagEdge(*edge, curveId);
    return edge;
  }

  void tagEdge(Edge& edge, int tag) {
    edge.setTag(tag);
    if (!m_table) return;
    if (m_table->getGNode(tag)) return A_WARN(8, "Edge with this tag already exists");
    m_table->updateGNodeRecord(m_generator, tag, &edge);
  }

  Geometry& m_geom;
  GeomGenerator* m_generator;
  GeomTable* m_table = nullptr;
  Face& m_face;
  EdgeRules const& m_rules;
  Arr<Edge*> m_newEdges;
  Edge* m_unlinked = nullptr;  // names the face, but stands in none of its loops yet
  Arr<double[2]> m_uvs;        // of the present curve
  Arr<EdgePnt> m_pnts;
};

bool areLoopsUsable(OwnerArr<CurveLoop> const& loops) {
  for (int i = 0; i < loops.size(); ++i) {
    if (!loops[i]) return A_FAIL(false, 5, "Null CurveLoop in input to Geometry::addFace.");
    if (!loops[i]->isOpen() && loops[i]->numCurves() == 1) {
      return A_FAIL(false, 8, "Closed curve in input to Geometry::addFace.");
    }
  }
  return true;
}

}

Face* Geometry::addFace(OwnerArr<CurveLoop> const& loops, Surface const& surface, FaceHist const* pNewFaceHist,
                        int edgeKey2, int edgeKey3, bool twoSided, EdgeCurves* edgeCurves, double const* projectionDir,
                        crs::Map<int, Edge*> const* edgesById, bool normalFlipped, bool useCurveIdsAsTags,
                        bool bAttachFaceToGeom, int auxEdgeKey0) {
  if (loops.empty()) {
    return A_FAIL(nullptr, 8, "Invalid input for Geometry::addFace: CurveLoop list is empty. File a bug to caller.");
  }
  if (edgeCurves && useCurveIdsAsTags) A_WARN(8, "Use either or neither, but not both");
  if (!areLoopsUsable(loops)) return nullptr;

  Owner<Surface> surfaceOfFace = surface.copy(/*copyEnvelope=*/false);
  Owner<Face> standalone;
  Face* face;
  if (bAttachFaceToGeom) {
    face = new Face(pNewFaceHist, surfaceOfFace.release(), this, normalFlipped);
  } else if (pNewFaceHist && m_pCurGeomGenerator) {
    standalone.reset(new Face(*pNewFaceHist, m_pCurGeomGenerator, surfaceOfFace.release(), /*normalFlipped=*/false));
    face = standalone.get();
  } else {
    return A_FAIL(nullptr, 8, "Unhandled case: bAttachFaceToGeom = false and pNewFaceHist = 0 or pGeomGenerator = 0");
  }
  if (twoSided) face->setFlag(GF_TWO_SIDED, true);

  if (!m_pCurGeomGenerator && auxEdgeKey0 != CurveProjection) {
    A_WARN(8, "Currently non-default value of auxEdgeKey0 is allowed only for local geom generators");
    auxEdgeKey0 = CurveProjection;
  }
  EdgeRules const rules = {
      EdgeHist(auxEdgeKey0, -1, edgeKey2, edgeKey3),
      /*useHist=*/pNewFaceHist && !useCurveIdsAsTags, useCurveIdsAsTags, projectionDir, edgesById, edgeCurves};
  BoundaryBuilder builder(*this, *face, rules);
  Err err = ERR_SUCCESS;
  for (int i = 0; i < loops.size() && !err; ++i) err = builder.addLoop(*loops[i]);
  if (!err) err = fixSingleFacePeriodicityGaps(this, face, /*allowSplitting=*/false);
  if (!err) {
    (void)standalone.release();
    return face;
  }
  // An attached face stays, with what it has by now. One that nobody could reach must not stay behind its edges.
  if (standalone) {
    builder.undo();
    clearTableEntry(*standalone);
  }
  return nullptr;
}

Face* Geometry::addFace(CurveLoop* loop, Surface const& surface, FaceHist const* pNewFaceHist, int edgeKey2,
                        int edgeKey3, bool twoSided, EdgeCurves* edgeCurves, double const* projectionDir,
                        crs::Map<int, Edge*> const* edgesById, bool normalFlipped, bool useCurveIdsAsTags,
                        bool bAttachFaceToGeom, int auxEdgeKey0) {
  LentLoop const lent(loop);
  return addFace(lent.asList(), surface, pNewFaceHist, edgeKey2, edgeKey3, twoSided, edgeCurves, projectionDir,
                 edgesById, normalFlipped, useCurveIdsAsTags, bAttachFaceToGeom, auxEdgeKey0);
}
