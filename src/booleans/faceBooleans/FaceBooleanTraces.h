// What Booleans of faces print and journal for whoever looks into a failure.
//
// "<" marks operand 0 and ">" operand 1. Ft and Et are tags of faces and edges, Gp, Ge and Es numbers of graph points, graph
// edges and segments. Journal lines that start with FBTH are compared by regression tests.
#pragma once

#include "booleans/faceBooleans/FaceBooleanController.h"
#include "pictor/nodes/TagOf.h"

// Booleans of faces trace on this thread.
bool isTracingFaceBoolean();
// Sets that from the debug modes, for a scope.
class FaceBooleanTraceScope {
 public:
  FaceBooleanTraceScope();
  FaceBooleanTraceScope(FaceBooleanTraceScope const&) = delete;
  ~FaceBooleanTraceScope();

 private:
  bool const m_before;
};
// Prints while tracing.
void traceFaceBoolean(char const* format, ...) __attribute__((format(printf, 1, 2)));

bool isFaceBooleanTestHarnessOn();
bool isListingFaceBooleanGraph();  // while tracing or for the test harness
void journalFaceBoolean(AString const& line);

inline char const* operandMark(int operand) { return operand == 0 ? "<" : ">"; }
char const* inactiveMark(Face const* face);
char const* inactiveMark(Edge const* edge);

// The face with the edges of its loops. The mark comes first.
void dbgListFace(AString const& mark, Face const* face);
void dbgReportGeometryState(FaceBooleanController const& controller);
// Every active edge of the geometry with one face. bad: there should be none.
void dbgReportSingleSidedEdges(Geometry const& geom, char const* label, bool bad);

// These append to the controller's graph structure.
void dbgListGraphPoints(FaceBooleanController& controller);
void dbgListEdgeSegments(FaceBooleanController& controller);
void dbgAppendGraphEdgeLine(AString& text, int operand, Face const* face, Edge const* edge,
                            FbGraphEdge const* graphEdge, FbGraphPoint const* start, FbGraphPoint const* end);
void dbgReportGraphStructure(FaceBooleanController const& controller, char const* title, bool journal);
