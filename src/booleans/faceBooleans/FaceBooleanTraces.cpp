/*
 * Writes what the Booleans of faces do to the debug output or to the journal. Tracing is a switch
 * per thread that FaceBooleanTraceScope sets and puts back, while the mode of the test harness is
 * asked at each use; the graph is listed when either is on. The lists of points and segments don't
 * print: they append to the controller's m_dbgGraphStructure, which dbgReportGraphStructure() puts
 * out as a whole.
 */
#include "booleans/faceBooleans/FaceBooleanTraces.h"

#include <cstdarg>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/system/Format.h"
#include "booleans/faceBooleans/FaceBooleanSwitches.h"
#include "surfaces/SurfaceTypeName.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const DIVIDER[] = "------------------------------------------------------------\n";

// Each thread has its own switch, so that Booleans on several threads don't silence each other.
static thread_local bool s_isTracing = false;

bool isTracingFaceBoolean() { return s_isTracing; }

// The modes are read once here, so switching one during a Boolean takes effect with the next
// scope. Scopes on one thread must end in the reverse order of their making, since each puts back
// the value that it found.
FaceBooleanTraceScope::FaceBooleanTraceScope() : m_before(s_isTracing) {
  s_isTracing = DebugModes::BooleanOverlappedMassFacesTrace.isSet() || DebugModes::TraceFaceBoolean.isSet();
}
FaceBooleanTraceScope::~FaceBooleanTraceScope() { s_isTracing = m_before; }

void traceFaceBoolean(char const* format, ...) {
  if (!s_isTracing) return;
  va_list args;
  va_start(args, format);
  // The text is finished here and then printed through %s, so a percent sign in it isn't taken for
  // a format again.
  std::string const text = formatText(format, args);
  va_end(args);
  dbgPrintf("%s", text.c_str());
}

bool isFaceBooleanTestHarnessOn() { return DebugModes::FaceBooleanTestHarness.isSet(); }
bool isListingFaceBooleanGraph() { return isTracingFaceBoolean() || isFaceBooleanTestHarnessOn(); }
void journalFaceBoolean(AString const& line) { JournalData::fyiComment(line, false, false); }

char const* inactiveMark(Face const* face) { return face->isActive() ? "" : " (inactive)"; }
char const* inactiveMark(Edge const* edge) { return edge->isActive() ? "" : " (inactive)"; }

// Faces and edges

void dbgListFace(AString const& mark, Face const* face) {
  AString text = AString::format("%sFt%d%s (%s) has:", mark.c_str(), face->getTag(), inactiveMark(face),
                                 getSurfTypeStr(face->surfaceType()));
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop != face->getFirstLoop()) text += "\n         ";
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
      text += AString::format(" Et%d%s", it.data()->getTag(), inactiveMark(it.data()));
  }
  dbgPrintf("%s\n", text.c_str());
}

static char const* activeMark(bool isActive) { return isActive ? "+" : "-"; }

void dbgReportGeometryState(FaceBooleanController const& controller) {
  if (!isTracingFaceBoolean()) return;
  AString text = ">>dbgReportGeometryState()\n";
  // Takes inactive faces too, which the marks + and - tell apart; the edges further down are
  // fetched with activeOnly false to match.
  for (ConstFaceIter it(controller.m_pGeom0); !it.isDone(); it.increment()) {
    Face const* const face = it.data();
    text +=
        AString::format("%sFt%dp%p has", activeMark(face->isActive()), face->getTag(), static_cast<void const*>(face));
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      for (ConstEdgeLoopIter edge(loop); !edge.isDone(); edge.increment())
        text += AString::format(",%sEt%dp%p", activeMark(edge.data()->isActive()), edge.data()->getTag(),
                                static_cast<void const*>(edge.data()));
      // The full stop closes a loop, so a face with one hole shows two groups of edges, each ended
      // by its own.
      text += ".";
    }
    text += "\n";
  }
  Arr<Edge const*> edges;
  // Even in a const controller m_pGeom0 points to a geometry that isn't const; as_const picks the
  // overload that fills an array of const edges.
  std::as_const(*controller.m_pGeom0).getEdges(edges, /*activeOnly=*/false);
  for (Edge const* edge : edges)
    text += AString::format("%s Et%dp%p has Ft%d and Ft%d\n", activeMark(edge->isActive()), edge->getTag(),
                            static_cast<void const*>(edge), tagOf(edge->getFace(0)), tagOf(edge->getFace(1)));
  dbgPrintf("%s<<dbgReportGeometryState()\n", text.c_str());
}

void dbgReportSingleSidedEdges(Geometry const& geom, char const* label, bool bad) {
  if (!isTracingFaceBoolean()) return;
  dbgPrintf("\n");
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) {
    // The two sides are equal when both faces are there or both are missing. An edge with face 0
    // alone compares false with true and is listed.
    if (!edge->getFace(0) == !edge->getFace(1)) continue;
    AString const line = AString::format("%s %s single sided edge Et%dp%p has Ft%d and Ft%d", label,
                                         bad ? "bad" : "okay", edge->getTag(), static_cast<void const*>(edge),
                                         tagOf(edge->getFace(0)), tagOf(edge->getFace(1)));
    dbgPrintf("%s\n", line.c_str());
    // Takes tracing as well as the harness, because without tracing the function has already
    // returned.
    if (bad && isFaceBooleanTestHarnessOn()) journalFaceBoolean(AString::format("FBTH;-;%s;", line.c_str()));
  }
}

// The graph

void dbgListGraphPoints(FaceBooleanController& controller) {
  if (!isListingFaceBooleanGraph()) return;
  // Nothing is cleared first, so a second call adds the points once more below a new divider.
  AString& text = controller.m_dbgGraphStructure;
  text += DIVIDER;
  for (int i = 0; i < controller.m_graphPoints.size(); ++i) {
    FbGraphPoint const& pnt = *controller.m_graphPoints[i];
    text += AString::format("Gp%d [%g,%g,%g]\n", pnt.m_id, pnt.m_pnt.x, pnt.m_pnt.y, pnt.m_pnt.z);
  }
}

void dbgAppendGraphEdgeLine(AString& text, int operand, Face const* face, Edge const* edge,
                            FbGraphEdge const* graphEdge, FbGraphPoint const* start, FbGraphPoint const* end) {
  if (!isListingFaceBooleanGraph()) return;
  text += AString::format("Ft%d: %sGe%d [Gp%d,Gp%d] Et%d [Ft%d,Ft%d]\n", face->getTag(), operandMark(operand),
                          graphEdge->m_id, start->m_id, end->m_id, edge->getTag(), tagOf(edge->getFace(0)),
                          tagOf(edge->getFace(1)));
}

// Answers -1 when there is no edge at all, so that a segment without an edge can still be
// described.
static int getFaceTag(Edge const* edge, int side) { return edge ? tagOf(edge->getFace(side)) : -1; }

static AString describeSegment(FbEdgeSegment const& segment) {
  Edge const* const edge = segment.m_pEdge;
  FbGraphEdge const& graphEdge = *segment.m_pGraphEdge;
  // One flipped edge of the two is enough to turn the arrow, and two don't cancel out. The points
  // keep their order: start 4 and end 9 then show as [Gp4<-Gp9].
  bool const isReversed = (edge && edge->isFlipped()) || (graphEdge.m_pEdge && graphEdge.m_pEdge->isFlipped());
  return AString::format("%s %sEs%dt%d [Gp%d%sGp%d] {Ft%d,Ft%d} g%dt%d{Ft%d,Ft%d}  %s\n",
                         getFbEdgeSegmentTypeName(segment.m_nSegmentType).c_str(), operandMark(graphEdge.m_nGeom),
                         segment.m_id, tagOf(edge), segment.m_pStartPnt->m_id, isReversed ? "<-" : "->",
                         segment.m_pEndPnt->m_id, getFaceTag(edge, 0), getFaceTag(edge, 1), graphEdge.m_id,
                         tagOf(graphEdge.m_pEdge), getFaceTag(graphEdge.m_pEdge, 0), getFaceTag(graphEdge.m_pEdge, 1),
                         getFbEdgeSegmentStatusName(segment.m_nStatus).c_str());
}

void dbgListEdgeSegments(FaceBooleanController& controller) {
  if (!isListingFaceBooleanGraph()) return;
  AString& text = controller.m_dbgGraphStructure;
  text += DIVIDER;
  // Goes over the same segments twice: those that are kept come first and the rest follow after an
  // empty line.
  for (bool const kept : {true, false}) {
    for (int i = 0; i < controller.m_edgeSegments.size(); ++i) {
      FbEdgeSegment const& segment = *controller.m_edgeSegments[i];
      if (segment.isKept() == kept) text += describeSegment(segment);
    }
    text += "\n";
  }
  text += "\n";
}

void dbgReportGraphStructure(FaceBooleanController const& controller, char const* title, bool journal) {
  // Points into the controller's own text, so nothing may be appended to that before both uses
  // below.
  char const* const text = controller.m_dbgGraphStructure.c_str();
  if (journal)
    journalFaceBoolean(AString::format("FBTH;%s Graph Structure (%s):\n%s", title,
                                       getFaceBooleanTypeName(controller.m_nFaceBooleanType).c_str(), text));
  traceFaceBoolean("%s Graph Structure:\n%s\n\n", title, text);
}
