/*
 * Takes two operands through a fixed table of stages that pass their state along in the
 * controller's own fields. A stage answers whether to go on; runFbcStage() turns a refusal into
 * the tidying of geometry 0 and a message, and execute() then leaves early. A stop may be
 * expected, as with operands that have nothing in common, and still returns 0; an unexpected one
 * returns 1. The constructor leaves both geometry pointers null when it refuses its arguments, and
 * execute() must not be called on such a controller.
 */
#include "booleans/faceBooleans/FaceBooleanController.h"

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanSwitches.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/NormalizeGeometryPredicate.h"

static char const A_SOURCE[] = "FaceBooleanOps";

bool CompareByTagThenAddress::operator()(GNode const* a, GNode const* b) const {
  // Nodes with tags 7 and 9 are ordered by tag; two different nodes that both have tag 7 fall back
  // on their addresses, so a set keeps both. std::less is used because a plain < between unrelated
  // pointers has no guaranteed order.
  int const tagA = tagOf(a), tagB = tagOf(b);
  return tagA != tagB ? tagA < tagB : std::less<GNode const*>()(a, b);
}

ThreadLocalDataForFaceBooleanOps* getThreadLocalDataForFaceBooleanOps() {
  static thread_local ThreadLocalDataForFaceBooleanOps data;
  return &data;
}

FaceBooleanController::FaceBooleanController(Geometry* geom0, Geometry const* geom1, FaceBooleanType type,
                                             int copyHistAux, bool keepGeomWhole, bool opposingCoSurfaceOnly,
                                             FaceToFaceMap* geom1FaceMap, FaceToFaceMap* geom1FaceMap2,
                                             EdgeOriginMap* edgeOriginMap, FaceBooleanOptions const* options)
    : m_nFaceBooleanType(type),
      m_bKeepGeomWhole(keepGeomWhole),
      m_nCopyHistAux(copyHistAux),
      m_bOpposingCoSurfaceOnly(opposingCoSurfaceOnly),
      m_pOptions(options),
      m_pTessEpsCntrl(&geom0->getTessEpsCntrl()),
      m_pGeom1FaceMap(geom1FaceMap),
      m_pGeom1FaceMap2(geom1FaceMap2),
      m_pEdgeOriginMap(edgeOriginMap) {
  // The initializers have already read the tolerances of geom0, so that one must not be null. A
  // null geom1 is caught here, before either pointer is set.
  if (!geom1) {
    A_WARN(5, "NULL geometry passed to FaceBooleanController ctor.");
    return;
  }
  if (keepGeomWhole && type != FbtSplit) {
    A_WARN(5, "Can't keep non-split geometry whole--failing FaceBooleanController ctor.");
    return;
  }
  m_pGeom0 = geom0;
  m_pGeom1 = geom1;
  double const tol = m_pTessEpsCntrl->getVertexEps();
  m_suspiciousDistSq = m_suspiciousEquivSq = tol * tol;
  if (!keepGeomWhole && (geom1->m_faces.size() > 1 || geom0->m_faces.size() > 1))
    A_WARN(5, "too many faces in face boolean geometry--failing FaceBooleanController ctor.");
}

// The run

// What is listed before a stage, for whoever traces it.
enum class StageListing { NONE, GEOMETRY, POINTS, POINTS_AND_GRAPH, SEGMENTS };

// A row of the table that execute() runs. m_cleansUp matters on a stop only while geometries are
// kept whole; m_stopIsUnexpected selects both the kind of message and the return value 1.
struct FaceBooleanController::Stage {
  char const* m_label;
  bool (*m_run)(FaceBooleanController&);
  bool m_cleansUp;
  bool m_stopIsUnexpected;
  StageListing m_listing;
};

static void listBeforeStage(FaceBooleanController& controller, StageListing listing) {
  if (listing == StageListing::NONE || !isListingFaceBooleanGraph()) return;
  if (listing == StageListing::GEOMETRY) return dbgReportGeometryState(controller);
  if (listing == StageListing::SEGMENTS) return dbgListEdgeSegments(controller);
  // Both kinds that are left append the points to the controller's text. When the graph is printed
  // for POINTS_AND_GRAPH, it therefore also holds the list made before the intersections were
  // added.
  dbgListGraphPoints(controller);
  if (listing == StageListing::POINTS_AND_GRAPH) dbgReportGraphStructure(controller, "Initial", /*journal=*/false);
}

static void tellSuspiciousPoints(AString const& text) {
  JournalData::fyiComment(text);
  dbgPrintf("%s", text.c_str());
}

int FaceBooleanController::execute() {
  using C = FaceBooleanController;
  using enum StageListing;
  // Index of the first stage after the check of the input points, validateInitialEdgeOverlaps().
  // The five before it end with initializeGraphEdges(); whoever adds or removes a stage among them
  // must change this number too.
  constexpr int NUM_STAGES_BEFORE_CHECK = 5;
  // Stages that return an Err are negated, so that zero means to go on. The first flag is false
  // for validateGeometry(), which stops before anything is copied, and from splitEdges() on, where
  // removing the copies would no longer restore geometry 0. geometryWillChange() is the exception
  // there and has the copies removed.
  static constexpr Stage STAGES[] = {
      {"validateGeometry()", [](C& c) { return c.validateGeometry(/*strict=*/true); }, false, false, NONE},
      {"ERR_SUCCESS==copyGeom1AndComputeFaceBoundingBoxes()",
       [](C& c) { return !c.copyGeom1AndComputeFaceBoundingBoxes(); }, true, true, NONE},
      {"continueWithDisjointGeometry()", [](C& c) { return c.continueWithDisjointGeometry(); }, true, false, GEOMETRY},
      {"identifyCosurfaceFaces()", [](C& c) { return c.identifyCosurfaceFaces(); }, true, false, NONE},
      {"ERR_SUCCESS==initializeGraphEdges()", [](C& c) { return !c.initializeGraphEdges(); }, true, true, NONE},
      {"validateInitialEdgeOverlaps()", [](C& c) { return c.validateInitialEdgeOverlaps(); }, true, false, NONE},
      {"ERR_SUCCESS==addIntersectionsToGraph()", [](C& c) { return !c.addIntersectionsToGraph(); }, true, true, POINTS},
      {"createEdgeSegments()", [](C& c) { return c.createEdgeSegments(); }, true, true, POINTS_AND_GRAPH},
      {"ERR_SUCCESS==categorizeEdgeSegments()", [](C& c) { return !c.categorizeEdgeSegments(); }, true, true, NONE},
      {"identifyRedundantEdgeSegments()", [](C& c) { return c.identifyRedundantEdgeSegments(); }, true, true, NONE},
      {"markUnusedEdgeSegments()", [](C& c) { return c.markUnusedEdgeSegments(); }, true, true, NONE},
      {"identifyOverlappedSegments()", [](C& c) { return c.identifyOverlappedSegments(); }, true, true, NONE},
      {"resolveIndeterminateEdgeSegments()", [](C& c) { return c.resolveIndeterminateEdgeSegments(); }, true, true,
       NONE},
      {"ERR_SUCCESS==splitEdges()", [](C& c) { return !c.splitEdges(); }, false, true, SEGMENTS},
      {"removeDisjointGeom1CoSurfaceFaces()", [](C& c) { return c.removeDisjointGeom1CoSurfaceFaces(); }, false, true,
       NONE},
      {"identifyCongruentFaces()", [](C& c) { return c.identifyCongruentFaces(); }, false, true, SEGMENTS},
      {"updateEdgesFaces()", [](C& c) { return c.updateEdgesFaces(); }, false, true, NONE},
      {"removeSpuriousEdgeSegments()", [](C& c) { return c.removeSpuriousEdgeSegments(); }, false, true, NONE},
      {"identifyEdgesAndFacesToBeManaged()", [](C& c) { return c.identifyEdgesAndFacesToBeManaged(); }, false, true,
       NONE},
      {"geometryWillChange()", [](C& c) { return c.geometryWillChange(); }, true, false, SEGMENTS},
      {"ERR_SUCCESS==identifyAndUpdateLoops()", [](C& c) { return !c.identifyAndUpdateLoops(); }, false, true, NONE},
      {"cleanUpGeometry()", [](C& c) { return c.cleanUpGeometry(); }, false, true, NONE},
      {"ERR_SUCCESS==updateEnvelopes()", [](C& c) { return !c.updateEnvelopes(); }, false, true, GEOMETRY},
  };

  auto& data = *getThreadLocalDataForFaceBooleanOps();
  ++data.m_nCallNumber;
  data.m_nextSegmentId = data.m_nextGraphEdgeId = data.m_nextGraphPointId = 0;
  data.m_bSuspiciousInput = data.m_bSuspiciousOutput = false;
  AString const typeName = getFaceBooleanTypeName(m_nFaceBooleanType);
  traceFaceBoolean("\n>>FBC::execute(%s)\n", typeName.c_str());

  AString report;
  for (Stage const& stage : STAGES) {
    // The loop has no index, so the address of the row tells when five stages have passed. A
    // finding sets a flag and the run goes on.
    if (&stage == STAGES + NUM_STAGES_BEFORE_CHECK &&
        reportSuspiciousPoints(DebugModes::ReportSuspiciousPointsInFB.isSet(), &report)) {
      tellSuspiciousPoints(
          AString::format("FBC:execute() called (%d) with suspicious points: %s", data.m_nCallNumber, report.c_str()));
      data.m_bSuspiciousInput = true;
    }
    listBeforeStage(*this, stage.m_listing);
    traceFaceBoolean("\nFBC STAGE: %s\n\n", stage.m_label);
    if (!runFbcStage(stage.m_run(*this), stage.m_label, stage.m_cleansUp, stage.m_stopIsUnexpected))
      return stage.m_stopIsUnexpected ? 1 : 0;
  }
  // The check stands first in the condition, so it runs even when the input was already suspect;
  // the new points are then just not blamed on this run.
  if (reportSuspiciousPoints(DebugModes::ReportSuspiciousPointsInFB.isSet(), &report) && !data.m_bSuspiciousInput) {
    tellSuspiciousPoints(AString::format("FBC:execute() call (%d) created new suspicious points: %s",
                                         data.m_nCallNumber, report.c_str()));
    data.m_bSuspiciousOutput = true;
  }

  m_pGeom0->normalize(NormalizeGeometryPredicate(), /*keepFaceOrder=*/false);
  traceFaceBoolean("\n<<FBC::execute(%s)\n", typeName.c_str());
  return 0;
}

bool FaceBooleanController::runFbcStage(bool outcome, AString const& label, bool cleanUp, bool isUnexpected) {
  if (outcome) return true;
  // Without whole geometries cleanUp is not looked at: geometry 0 is emptied, which for an
  // intersection of faces far apart is also the right result. With whole ones, a stop with cleanUp
  // false leaves geometry 0 as the stage left it.
  if (!m_bKeepGeomWhole) {
    m_pGeom0->removeAll();
  } else if (cleanUp) {
    // Up to the splitting of the edges nothing but the copies is new.
    m_facesToRemove = m_faces[1];
    cleanUpGeometry();
  }

  AString report;
  bool const isInputSuspect = reportSuspiciousPoints(/*check=*/isUnexpected, &report);
  AString const message = AString::format("%s failed in call (%d).%s", label.c_str(),
                                          getThreadLocalDataForFaceBooleanOps()->m_nCallNumber, report.c_str());
  bool const isTracing = isTracingFaceBoolean();
  if (isFaceBooleanTestHarnessOn()) {
    // The middle field is 0 for an expected stop and - for an unexpected one. Faces too far apart
    // in call 3 give "FBTH;0;continueWithDisjointGeometry() failed in call (3)." and then the
    // report.
    journalFaceBoolean(AString::format("FBTH;%s;%s", isUnexpected ? "-" : "0", message.c_str()));
    traceFaceBoolean("%s", message.c_str());
  } else if (!isUnexpected) {
    traceFaceBoolean("%s", message.c_str());
  } else if (isTracing) {
    dbgWarn(__LINE__, A_SOURCE, message, 5, getDbgWarnDontSuppress(), -1,
            isInputSuspect ? "Caller of FaceBoolean (input suspect data)" : "");
  } else {
    dbgWarn(__LINE__, A_SOURCE, "Geometric inaccuracies for FaceBooleanController::runFbcStage", 5,
            getDbgWarnDontSuppress(), -1, "Owner of faceBoolean function.");
  }
  // execute() returns right after this without reaching its own closing trace line, so that line
  // is written here.
  traceFaceBoolean("<<FBC::execute(%s)\n", getFaceBooleanTypeName(m_nFaceBooleanType).c_str());
  return false;
}

// Validation

namespace {

struct OperandFindings {
  bool m_hasDuplicateTags = false;
  bool m_hasDoubleSidedEdges = false;
  bool m_hasEdgesWithFace1Only = false;

  void inspect(Geometry const& geom) {
    // Made anew for each operand, so a tag that occurs in both operands is no duplicate, while a
    // face and an edge of one operand that both have tag 12 are.
    crs::Set<int> tags;  // of faces and edges together
    auto const addTag = [&](GNode const* node) { m_hasDuplicateTags |= !tags.insert(node->getTag()).second; };
    for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) addTag(it.data());
    Arr<Edge const*> edges;
    geom.getEdges(edges, /*activeOnly=*/true);
    for (Edge const* edge : edges) {
      addTag(edge);
      bool const hasFace0 = edge->getFace(0), hasFace1 = edge->getFace(1);
      m_hasDoubleSidedEdges |= hasFace0 && hasFace1;
      m_hasEdgesWithFace1Only |= !hasFace0 && hasFace1;
    }
  }

  AString describe() const {
    AString text = m_hasDoubleSidedEdges && m_hasDuplicateTags
                       ? "Invalid geometry--double sided edges and duplicate tags."
                   : m_hasDoubleSidedEdges ? "Invalid geometry--double sided edges."
                   : m_hasDuplicateTags    ? "Invalid geometry--duplicate tags."
                                           : "";
    if (m_hasEdgesWithFace1Only) {
      if (text.isEmpty()) text += "Invalid geometry--";
      text += "there are single sided edges with only Face 1";
    }
    return text;
  }
};

}

bool FaceBooleanController::validateGeometry(bool strict) {
  OperandFindings findings;
  findings.inspect(*m_pGeom0);
  findings.inspect(*m_pGeom1);
  // A box that is kept whole passes with strict, though its edges have two faces each; the same
  // edges are refused when each operand should be a single face. With strict false, duplicate tags
  // alone count.
  bool const isInvalid = findings.m_hasDuplicateTags || (strict && findings.m_hasEdgesWithFace1Only) ||
                         (strict && !m_bKeepGeomWhole && findings.m_hasDoubleSidedEdges);
  if (!isInvalid) return true;

  AString const message = isTracingFaceBoolean() ? findings.describe() : AString();
  if (isFaceBooleanTestHarnessOn()) {
    journalFaceBoolean(AString::format("FBTH;0;%s", message.c_str()));
  } else if (isTracingFaceBoolean()) {
    A_WARN(5, "%s;FBTH;0", message.c_str());
  } else {
    A_WARN(5, "FaceBooleanController::validateGeometry detected invalid geometry.");
  }
  return false;
}

bool FaceBooleanController::continueWithDisjointGeometry() {
  // For the other types, operands that don't meet still leave something to work out, such as both
  // faces of a union, so those runs go on.
  if (m_nFaceBooleanType != FbtIntersect && m_nFaceBooleanType != FbtSplit) return true;
  if (m_outlines[0].intersects(m_outlines[1], DOUBLE_EPS)) return true;
  // Faces up to the vertex tolerance away have been copied all the same.
  m_facesToRemove = m_faces[1];
  return false;
}
