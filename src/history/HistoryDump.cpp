// Walks over the whole history of a generator, for debugging and for compressing the geometry table.
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomTable.h"
#include "history/HistTableIters.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "GeomGenerator";

// Dump

static void dumpNode(ADumpContext& out, GNode const* node, bool hidePointers) {
  // A missing node ends the line's node part here. dumpDetails still runs after it with the same
  // null, which its dynamic_cast turns into a plain return.
  if (!node) return out.printf(" | GNode = NULL");
  out.printf(" | %s", node->getRuntimeClass()->getName());
  // Addresses differ from run to run, so the fixed word lets two dumps be compared as text.
  if (hidePointers)
    out.printf(" = present");
  else
    out.printf(" = 0x%x", static_cast<unsigned>(reinterpret_cast<uintptr_t>(node)));
}

static void dumpFaceDetails(ADumpContext& out, GNode const* node) {
  auto const* const face = dynamic_cast<Face const*>(node);
  if (!face) return;
  Surface const* const surface = face->getSurface();
  out.printf(", %s%s", surface ? surface->getRuntimeClass()->getName() : "<None>", face->isActive() ? " +" : "");
}

static void dumpEdgeDetails(ADumpContext& out, GNode const* node) {
  auto const* const edge = dynamic_cast<Edge const*>(node);
  if (!edge) return;
  // A side of the edge without a face shows as -1, so a boundary edge may read "faces = 12, -1".
  auto const getFaceTag = [edge](int side) { return edge->getFace(side) ? edge->getFace(side)->getTag() : -1; };
  out.printf(", faces = %d, %d%s", getFaceTag(0), getFaceTag(1), edge->isActive() ? " +" : "");
}

static void dumpNoDetails(ADumpContext&, GNode const*) {}

void GeomGenerator::dumpHistTable(int tag, bool hidePointers) const {
  ADumpContext& out = dbgOut();
  GeomTable const& geomTable = getGeomTable();
  out.printf(":::%s::: gstepId = %d\n", getRuntimeClass()->getName(), m_id);

  // True once the one entry that was asked for is written.
  auto const dumpTable = [&](auto it, char const* title, void (*dumpDetails)(ADumpContext&, GNode const*)) {
    for (; !it.isDone(); ++it) {
      // Tag -1 asks for the whole history; with another tag the loop passes over entries until one
      // matches, then stops.
      if (tag != -1 && it.getId() != tag) continue;
      out.printf("%s", title);
      for (int i = 0; i < it.getHist().SIZE; ++i) out.printf("%s%d", i ? " : " : "", it.getHist().getKeys()[i]);
      out.printf(" | Tag = %d", it.getId());
      // The shared "none" table is recognised by its address. With it there are no nodes to look
      // up, so just the keys and the tag are written.
      if (&geomTable != &GeomTable::getNone()) {
        GNode const* const node = geomTable.getGNode(it.getId());
        dumpNode(out, node, hidePointers);
        dumpDetails(out, node);
      }
      out.printf("\n");
      if (tag != -1) return true;
    }
    return false;
  };
  // With tag -1 each call returns false, so all three tables are written. For a single tag the ||
  // stops at the first table that holds it.
  bool const isFound = dumpTable(FaceHistTableIter(*this), "FaceHist = ", dumpFaceDetails) ||
                       dumpTable(EdgeHistTableIter(*this), "EdgeHist: ", dumpEdgeDetails) ||
                       dumpTable(CurveHistTableIter(*this), "CurveHist: ", dumpNoDetails);
  if (tag != -1 && !isFound) out.printf("geom Tag not found\n");
}

// Compression

void GeomGenerator::markCompressedTagsArrayFromHistTables(Arr<int> const& divisors, Arr<Arr<bool>>& flags) const {
  // This is checked before a flag is touched, so bad input leaves the flags as they were.
  bool const isSound = divisors.size() == flags.size() &&
                       std::all_of(divisors.begin(), divisors.end(), [](int divisor) { return divisor >= 2; });
  if (!isSound) {
    A_WARN(8, " bad input to GeomGenerator::markCompressedTagsArrayFromHistTables");
    return;
  }
  auto const markTable = [&](auto it) {
    for (; !it.isDone(); ++it) {
      for (int level = 0; level < divisors.size(); ++level) {
        // Flag i of a level stands for the tags from i * divisor up to the next multiple: with
        // divisor 4, tag 13 clears flag 3, which covers 12 to 15. Flags are cleared here and not
        // set, so the caller has to hand them over as true; one that is still true afterwards
        // marks a block without a recorded tag. Blocks past the end of a level are passed over.
        int const block = it.getId() / divisors[level];
        if (block < flags[level].size()) flags[level][block] = false;
      }
    }
  };
  markTable(FaceHistTableIter(*this));
  markTable(EdgeHistTableIter(*this));
  markTable(CurveHistTableIter(*this));
}
