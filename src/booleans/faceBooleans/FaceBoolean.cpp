#include "booleans/faceBooleans/FaceBoolean.h"

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanSwitches.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "booleans/faceBooleans/TagsInUse.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/SurfaceTypeName.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceBooleanOps";

namespace {

// Works on copies of the two faces, in geometries of its own.
class FaceBooleanRun {
 public:
  FaceBooleanRun(Face const* face0, Face const* face1, FaceBooleanType type, Geometry& resultGeom,
                 FaceBooleanOptions const* options)
      : m_inputs{face0, face1},
        m_type(type),
        m_resultGeom(resultGeom),
        m_options(options),
        m_geoms{Geometry(resultGeom.getTessEpsCntrl()), Geometry(resultGeom.getTessEpsCntrl())} {
    for (Geometry& geom : m_geoms) geom.setCurGeomGenerator(&m_generator);
  }

  Err copyInputs() {
    bool const useAuxKeys = !m_options || m_options->getUseAuxFaceEdgeKeyWhenCopyingInputFaces();
    for (int operand : {0, 1}) {
      int const auxKey = useAuxKeys ? operand + 1 : -1;
      EdgeCopies copies;
      TagsInUse tags;
      tags.collect(&m_geoms[operand]);
      Face* const copy = m_inputs[operand]->standAloneCopy(
          &m_geoms[operand], /*hist=*/nullptr, &copies, /*edgesWithoutHistory=*/false, /*markEdgesByNeighbor=*/false,
          /*hideEdges=*/false, /*clearHatch=*/false, auxKey, /*edgeKeyLastValue=*/-1, auxKey);
      if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy face.");
      m_geoms[operand].acquireFace(copy);
      if (operand == 0) m_copyOfFirst = copy;
      // Edges without tags have one history, but each copy needs a tag of its own.
      for (ConstEdgeLoopIter it(m_inputs[operand]); !it.isDone(); it.increment()) {
        tags.add(static_cast<Edge*>(copies.at(it.data())),
                 EdgeHist(StandAloneCopiedEdge, it.data()->getTag(), auxKey, -1));
      }
      // Each copy has one source, but an edge between the two faces has two copies.
      for (auto const& [input, edge] : copies) m_inputOfCopy[edge] = input;
    }
    return ERR_SUCCESS;
  }

  int execute() {
    FaceBooleanController controller(&m_geoms[0], &m_geoms[1], m_type, /*copyHistAux=*/1, /*keepGeomWhole=*/false,
                                     /*opposingCoSurfaceOnly=*/false, /*geom1FaceMap=*/nullptr,
                                     /*geom1FaceMap2=*/nullptr, &m_originOfEdge, m_options);
    try {
      return controller.execute();
    } catch (DualOwnership const&) {
      throw;
    } catch (...) {
      FYI::fyiComment(
          AString::format("DBG_CATCH_WARN %s %s %s", "FBTH;-;unanticipated exception in faceBoolean();", "", ""), false,
          false, /*output=*/2);
      if (FYI::shouldCrashHard()) throw;
      return 1;
    }
  }

  // What is left of the first face; null for nothing.
  Err copyResult(Face** resultFace, EdgeOriginMap* resultToInputEdges) {
    for (ActiveFaceIter it(&m_geoms[0]); !it.isDone(); it.increment()) {
      if (it.data() != m_copyOfFirst) continue;
      EdgeCopies copies;
      *resultFace = copyToResult(*m_copyOfFirst, m_resultGeom, &copies);
      if (!*resultFace) return A_FAIL(ERR_FAILURE, 5, "Cannot copy face.");
      return resultToInputEdges && mapResultEdgesToInputEdges(copies, resultToInputEdges) ? ERR_FAILURE : ERR_SUCCESS;
    }
    return ERR_SUCCESS;
  }

  static Face* copyToResult(Face const& face, Geometry& resultGeom, crs::Map<GEdgeBase const*, GEdgeBase*>* copies) {
    Face* const copy = face.standAloneCopy(&resultGeom, /*hist=*/nullptr, copies, /*edgesWithoutHistory=*/false,
                                           /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                           /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
    if (copy) resultGeom.acquireFace(copy);
    return copy;
  }

 private:
  using EdgeCopies = crs::Map<GEdgeBase const*, GEdgeBase*>;

  Err mapResultEdgesToInputEdges(EdgeCopies const& resultOfEdge, EdgeOriginMap* resultToInputEdges) const {
    resultToInputEdges->clear();
    for (auto const& [edge, origin] : m_originOfEdge) {
      // The origin may be deleted by now. Its address still leads to the input.
      if (!edge || edge->isLoop() || !origin) return A_FAIL(ERR_FAILURE, 5, "Null edge pointer.");
      if (!static_cast<Edge const*>(edge)->isActive()) continue;
      auto const result = resultOfEdge.find(edge);
      if (result == resultOfEdge.end()) return A_FAIL(ERR_FAILURE, 5, "Null edge pointer.");
      auto const input = m_inputOfCopy.find(origin);
      if (input == m_inputOfCopy.end()) return A_FAIL(ERR_FAILURE, 5, "Cannot find a corresponding input edge.");
      (*resultToInputEdges)[result->second] = input->second;
    }
    return ERR_SUCCESS;
  }

  Face const* const m_inputs[2];
  FaceBooleanType const m_type;
  Geometry& m_resultGeom;
  FaceBooleanOptions const* const m_options;
  LocalGeomGenerator m_generator;
  Geometry m_geoms[2];
  Face* m_copyOfFirst = nullptr;
  crs::Map<GEdgeBase const*, GEdgeBase const*> m_inputOfCopy;
  EdgeOriginMap m_originOfEdge;  // of the edges of the first working geometry, in either of them
};

}

// The first face as it is, when the second is too far away to take anything from it. *isDone: whether that was so.
static Err subtractFaceFarAway(Face const& face0, Face const& face1, Geometry& resultGeom, Face** resultFace,
                               bool* isDone) {
  *isDone = false;
  Outline boxes[2];
  if (Err const err = face0.computeBBox(resultGeom.getTessEpsCntrl(), &boxes[0])) return err;
  if (Err const err = face1.computeBBox(resultGeom.getTessEpsCntrl(), &boxes[1])) return err;
  if (boxes[0].intersects(boxes[1], DOUBLE_EPS)) return ERR_SUCCESS;
  *isDone = true;
  *resultFace = FaceBooleanRun::copyToResult(face0, resultGeom, /*copies=*/nullptr);
  return *resultFace ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Cannot copy face.");
}

static void journalFacePair(Face const* face0, Face const* face1, FaceBooleanType type, Geometry const& resultGeom,
                            bool hasSucceeded, Face const* resultFace) {
  bool const checksPoints = DebugModes::ReportSuspiciousPointsInFB.isSet();
  if (!isFaceBooleanTestHarnessOn() && !DebugModes::TraceFaceBoolean.isSet() && !checksPoints) return;
  if (!hasSucceeded) {
    dbgListFace("pFace0: ", face0);
    dbgListFace("pFace1: ", face1);
    for (ConstFaceIter it(&resultGeom); !it.isDone(); it.increment()) dbgListFace("result face: ", it.data());
  }
  AString const pair = AString::format("FBTH;0;FacePairs;%s;<Ft%d;%s;>Ft%d\n", getSurfTypeStr(face0->surfaceType()),
                                       face0->getTag(), getFaceBooleanTypeName(type).c_str(), face1->getTag());
  dbgPrintf("%s", pair.c_str());
  journalFaceBoolean(pair);

  auto const& data = *getThreadLocalDataForFaceBooleanOps();
  auto const mark = [checksPoints](bool isSuspicious) { return !checksPoints ? "?" : isSuspicious ? "-" : "0"; };
  AString const outcome =
      AString::format(";FBTH;%s;call number;%d;result face;%s;suspicious input;%s;suspicious ouput;%s;",
                      hasSucceeded ? "+" : "-", data.m_nCallNumber, resultFace ? "+" : "-",
                      mark(data.m_bSuspiciousInput), mark(data.m_bSuspiciousInput || data.m_bSuspiciousOutput));
  dbgPrintf("%s\n\n", outcome.c_str());
  journalFaceBoolean(outcome);
}

Err faceBoolean(Face const* face0, Face const* face1, FaceBooleanType type, Geometry* resultGeom, Face** resultFace,
                EdgeOriginMap* resultToInputEdges, FaceBooleanOptions const* options) {
  FaceBooleanTraceScope const traceScope;
  if (!face0 || !face1 || !resultGeom || !resultFace)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for faceBoolean()");
  bool const wasFilled = !resultGeom->m_faces.empty();
  resultGeom->removeAll();
  *resultFace = nullptr;

  if (type == FbtDifference) {
    bool isDone;
    Err const err = subtractFaceFarAway(*face0, *face1, *resultGeom, resultFace, &isDone);
    if (err || isDone) return err;
  }

  FaceBooleanRun run(face0, face1, type, *resultGeom, options);
  if (Err const err = run.copyInputs()) return err;
  bool const hasSucceeded = run.execute() == 0;
  if (wasFilled && isTracingFaceBoolean()) {
    AString const text = AString::format("pResultGeom input for faceBoolean() is not empty for faceBoolean() call:%d",
                                         getThreadLocalDataForFaceBooleanOps()->m_nCallNumber);
    A_WARN(5, "%s", text.c_str());
    dbgPrintf("%s", text.c_str());
  }
  if (hasSucceeded) {
    if (Err const err = run.copyResult(resultFace, resultToInputEdges)) return err;
  }
  journalFacePair(face0, face1, type, *resultGeom, hasSucceeded, *resultFace);
  return hasSucceeded ? ERR_SUCCESS : ERR_FAILURE;
}

static void listGeometry(Geometry const& geom, int operand) {
  for (ConstFaceIter it(&geom); !it.isDone(); it.increment()) dbgListFace(operandMark(operand), it.data());
}

Err splitGeometriesFacesAtOverlap(Geometry* geom, Geometry const* other, int copyHistAux, bool opposingOnly,
                                  FaceToFaceMap* geom1ToCopies, FaceToFaceMap* copiesToPartners,
                                  EdgeOriginMap* edgeOrigins, FaceBooleanOptions const* options) {
  if (geom == other) return ERR_SUCCESS;
  if (!geom || !other)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null Geometry pointer passed to splitGeometriesFacesAtOverlap.");
  if (DebugModes::BooleanOverlappedMassFacesOff.isSet()) {
    if (isTracingFaceBoolean()) {
      listGeometry(*geom, 0);
      listGeometry(*other, 1);
    }
    return ERR_SUCCESS;
  }
  FaceBooleanController controller(geom, other, FbtSplit, copyHistAux, /*keepGeomWhole=*/true, opposingOnly,
                                   geom1ToCopies, copiesToPartners, edgeOrigins, options);
  return controller.execute() == 0 ? ERR_SUCCESS : ERR_FAILURE;
}
