/*
 * Writes edges and loops as text for debugging. A loop hands its face to each of its edges, which
 * then list their points in that face's order with positions in space; an edge dumped by itself
 * lists the UVs of both sides in its natural order. Verbosity above 0 adds the links, above 1 the
 * points and above 2 the loop's own pointer, while the short mode leaves out the links and the
 * inner points. Pointers pass through one helper, so a single debug mode hides them all.
 */
#include "topology/edges/EdgeDump.h"

#include "basalt/Debug.h"
#include "basalt/diagnostics/Crash.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

static DebugModes::DebugMode const s_suppressPointers(
    "SuppressPointersInDump", 5,
    "Suppress the printing of pointers in debug dump output; use \"[ptr supppressed]\" instead.");

bool arePointersSuppressedInDump() { return s_suppressPointers.isSet(); }

// The caller decides about suppression here; the debug mode is consulted in getPtrTextForDump. A
// suppressed null pointer gives the same text as any other.
void convertPtrToStr(void const* pointer, AString* text, bool suppress) {
  if (!text) return A_WARN(8, "Invalid input for convertPtrToStr.");
  *text = suppress ? AString("[ptr suppressed]") : AString::format("%p", pointer);
}

AString getPtrTextForDump(void const* pointer) {
  AString text;
  convertPtrToStr(pointer, &text, arePointersSuppressedInDump());
  return text;
}

// With pointers suppressed, a null link can still be told from a set one, since it has no tag. A
// ring may also contain its EdgeLoop, which is marked as not being an edge.
static void dumpLink(ADumpContext& context, char const* name, int side, GEdgeBase const* node) {
  AString const pointer = getPtrTextForDump(node);
  if (!node) {
    context.printf("%s[%d] = %s\n", name, side, pointer.c_str());
  } else if (node->isLoop()) {
    context.printf("%s[%d] = %s (tag=%3d; not an Edge): \n", name, side, pointer.c_str(), node->getTag());
  } else {
    context.printf("%s[%d] = %s (tag=%3d): \n", name, side, pointer.c_str(), node->getTag());
  }
}

static void dumpPnt(ADumpContext& context, Edge const& edge, int i) {
  for (int side : {0, 1}) {
    Face const* const face = edge.getFace(side);
    double const* const uv = edge.getPnt(i)[side];
    context.printf("Face = %s (tag=%3d):", getPtrTextForDump(face).c_str(), face ? face->getTag() : -1);
    context.printf("u= %f, v=%f\n", uv[0], uv[1]);
  }
}

// The index counts along the face's loop, so point 0 is where the loop enters the edge, which may
// be the edge's own last point.
static void dumpPntOnFace(ADumpContext& context, Edge const& edge, Face const& face, int i) {
  double const* const uv = edge.getEdgePntAlongFaceLoop(&face, i)[edge.getSide(&face)];
  XYZ xyz;
  face.evaluate(uv, xyz);
  context.printf("u= %f, v=%f [%7.3f %7.3f %7.3f]\n", uv[0], uv[1], xyz.x, xyz.y, xyz.z);
}

static void dumpPnts(ADumpContext& context, Edge const& edge, Face const* face, bool endsOnly) {
  // Without this a face that is not on the edge would give a negative index into the point's pair
  // of UVs.
  A_REQUIRE(!face || edge.getSide(face) >= 0);
  int const n = edge.numPnts();
  for (int i = 0; i < n; ++i) {
    // With 5 points, only 0 and 4 are listed.
    if (endsOnly && i > 0 && i < n - 1) continue;
    if (face) {
      dumpPntOnFace(context, edge, *face, i);
    } else {
      dumpPnt(context, edge, i);
    }
  }
}

void Edge::dump(ADumpContext& context) const { dumpEdge(context, nullptr); }

void Edge::dumpEdge(ADumpContext& context, Face const* face) const {
  bool const isShort = DebugModes::ShortGeometricalDumps.isSet();
  if (arePointersSuppressedInDump()) context.printf("NOTE: ALL POINTERS WILL BE LISTED AS [ptr suppressed].\n");
  GNode::dump(context);
  // This indent is taken back at the end of the function. An early return between the two would
  // shift everything dumped afterwards.
  context.addIndent(2);
  context.printf("pEdge = %s (tag = %d) has %d points\n", getPtrTextForDump(this).c_str(), getTag(), numPnts());
  if (context.getVerbosity() > 0 && !isShort) {
    for (int side : {0, 1}) {
      dumpLink(context, "m_prev", side, m_prev[side]);
      dumpLink(context, "m_next", side, m_next[side]);
    }
    if (face) context.printf("Face idx: %d\n", getSide(face));
    context.printf(isFlipped() ? "Edge is flipped." : "Edge is NOT flipped.");
    context.printf(" Visibility: %d\n", getVisibleType());
  }
  if (context.getVerbosity() > 1) {
    if (!isShort) {
      context.printf("NOTE: EdgePnts are listed in their %s.\n",
                     face ? "topological order on the face" : "natural order");
    }
    dumpPnts(context, *this, face, /*endsOnly=*/isShort);
  }
  // The faces are listed at any verbosity, also in the short mode.
  for (int side : {0, 1}) {
    if (m_face[side]) {
      context.printf("Face[%d] has tag %d", side, m_face[side]->getTag());
    } else {
      context.printf("Face[%d] is not set", side);
    }
    context.printf(side == 0 ? ", " : "\n");
  }
  context.addIndent(-2);
}

void EdgeLoop::dump(ADumpContext& context) const {
  if (context.getVerbosity() > 2 && !arePointersSuppressedInDump() && !DebugModes::ShortGeometricalDumps.isSet()) {
    context.printf("EdgeLoopPtr = %s :\n", getPtrTextForDump(this).c_str());
  }
  for (GEdge const* edge : LoopEdges(*this)) static_cast<Edge const*>(edge)->dumpEdge(context, getFace());
}
