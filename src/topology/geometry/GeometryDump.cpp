/*
 * Writes faces, edges and their histories as text into an ADumpContext, from a single edge up to a
 * whole body. dumpGeometryEdges walks the faces either in stored order or sorted by envelope, and
 * both walks hand their edges to dumpLoopEdge and so to dumpEdgeInfo. Geometry::dump goes over the
 * stored face array instead, and dumpActiveFaceEdgeHistories lists tags after checking that they
 * are unique. A null generator is passed down unchanged and turns the histories off. Indents are
 * added and taken back in pairs, so an early return put between them would shift all later output.
 */
#include "topology/geometry/GeometryDump.h"

#include "basalt/Text.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "topology/geometry/DebugOrder.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/HistDump.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Geometry";

// Serves both for snapping printed end points to zero and for comparing envelopes when faces are
// sorted.
static constexpr double DUMP_TOL = 1e-6;
static constexpr int EDGE_INDENT = 6;

// Edges

void dumpEdgeInfo(ADumpContext& context, Edge const* edge, GeomGenerator const* generator, bool withTag,
                  bool checkRegistration, bool withEnds, Face const* face, double tolerance) {
  if (!edge) return A_WARN(8, "Abused by bad arguments");
  if (withTag) {
    context.printf("Edge=%d - ", edge->getTag());
  } else {
    context.printf("Edge - ");
  }
  if (generator) dumpEdgeHist(context, edge, generator, checkRegistration);
  context.printf("\n   with %d faces and %d edge pnts.\n", edge->getFace(0) && edge->getFace(1) ? 2 : 1,
                 edge->numPnts());
  if (!withEnds) return;

  XYZ start, end;
  (void)edge->getEndsXyz(start, end);
  // Without snapping, a component of -1e-9 would print as -0.000000 and differ from 0.000000 when
  // two dumps are compared as text.
  snapVecComponentsToZero(start, tolerance);
  snapVecComponentsToZero(end, tolerance);
  if (face) {
    int const side = edge->getSide(face);
    // A negative side means that the edge does not belong to the face, and runsWithLoop needs a
    // real side.
    A_REQUIRE(side >= 0);
    bool const isFlipped = !edge->runsWithLoop(side);
    context.printf("   flip on face=%d, ends in loop order", isFlipped);
    // An edge that runs against its loop has its ends exchanged, so that going round the loop the
    // end printed for one edge is the start of the next.
    if (isFlipped) std::swap(start, end);
  } else {
    context.printf("   no face, ends in natural order");
  }
  context.printf(" <%f %f %f>-<%f %f %f>\n", start.x, start.y, start.z, end.x, end.y, end.z);
}

static void dumpLoopEdge(ADumpContext& context, Edge const* edge, GeomGenerator const* generator, bool withEnds,
                         Face const* face) {
  context.addIndent(EDGE_INDENT);
  dumpEdgeInfo(context, edge, generator, /*withTag=*/true, /*checkRegistration=*/true, withEnds, face, DUMP_TOL);
  context.addIndent(-EDGE_INDENT);
}

void dumpFaceOrLoopEdges(ADumpContext& context, Face const* face, EdgeLoop const* loop, bool withEnds,
                         GeomGenerator const* generator) {
  // True when both are null and when both are given; exactly one of them must be set.
  if (!face == !loop) return A_WARN(8, "Strange");
  // The parameter serves as the loop variable further down, so this copy remembers whether a
  // single loop was asked for.
  EdgeLoop const* const onlyLoop = loop;
  if (onlyLoop) {
    context.printf("single loop dump");
    face = onlyLoop->getFace();
  }
  // Only a loop without a face gets here with null. The walk below then starts from onlyLoop and
  // never touches the face, and the edges print their ends in natural order.
  if (!face) {
    context.printf(" :\n");
  } else if (generator && face->getTag() >= 0) {
    context.printf(" - Face=%d - ", face->getTag());
    dumpFaceHist(context, face, generator, /*checkRegistration=*/true);
  } else {
    // A face with a negative tag lands here even when there is a generator, so no history is
    // looked up for it.
    context.printf(" - Face=%d :\n", face->getTag());
  }
  int i = 0;
  // For a single loop the step goes straight to null, so its sibling loops stay out of the dump.
  // For a face it follows the chain from the first loop.
  for (loop = onlyLoop ? onlyLoop : face->getFirstLoop(); loop; loop = onlyLoop ? nullptr : loop->nextLoop()) {
    context.printf("    loop %d :\n", i++);
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      dumpLoopEdge(context, it.data(), generator, withEnds, face);
    }
  }
}

// All edges of a geometry

static void dumpIndentedFaceHist(ADumpContext& context, Face const* face, GeomGenerator const* generator) {
  if (!generator) return;
  context.addIndent(EDGE_INDENT);
  dumpFaceHist(context, face, generator, /*checkRegistration=*/true);
  context.printf("\n");
  context.addIndent(-EDGE_INDENT);
}

static void dumpFacesInStoredOrder(ADumpContext& context, Geometry const& geometry, GeomGenerator const* generator) {
  for (ConstActiveFaceIter it(&geometry); !it.isDone(); it.increment()) {
    Face const* const face = it.data();
    context.printf("   Face tag=%d - normal is flipped=%d, envelope is current=%d\n", face->getTag(),
                   face->isNormalFlipped(), face->isEnvelopeCurrent());
    dumpIndentedFaceHist(context, face, generator);
    Envelope envelope;
    // getEnvelope returns an error when it has no envelope to give. Only the box is then left out;
    // the edges below are still printed.
    if (!face->getEnvelope(&envelope)) {
      context.printf("         ");
      envelope.dump(context);
    }
    for (ConstEdgeLoopIter edge(face); !edge.isDone(); edge.increment()) {
      dumpLoopEdge(context, edge.data(), generator, /*withEnds=*/true, face);
    }
  }
}

// Collects the faces with their envelopes, sorts them and prints them, so that the order depends
// on where the faces lie rather than on how they are stored. A face without a usable envelope
// cannot be placed: it is reported, then left out together with its edges, and it does not count
// in the printed total.
static void dumpFacesByEnvelope(ADumpContext& context, Geometry const& geometry, bool withFaceTagsAndEdges,
                                GeomGenerator const* generator) {
  struct Entry {
    Envelope envelope;
    Face const* face;
  };
  Arr<Entry> entries;
  for (ConstActiveFaceIter it(&geometry); !it.isDone(); it.increment()) {
    Entry entry{{}, it.data()};
    if (it.data()->getEnvelope(&entry.envelope)) {
      context.printf("   face with outdated or missing envelope!!!\n");
    } else {
      entries.append(entry);
    }
  }
  DBG_CompareEnvelopesByLocationAndSize const isGreater(DUMP_TOL);
  // Stability matters for faces whose envelopes compare as equal within the tolerance: they keep
  // their stored order.
  stableInsertionSort(entries.begin(), entries.end(),
                      [&](Entry const& a, Entry const& b) { return isGreater(a.envelope, b.envelope); });

  for (int i = 0; i < entries.size(); ++i) {
    Face const* const face = entries[i].face;
    context.printf("   face %d/%d ) - normal is flipped=%d\n      ", i, entries.size(), face->isNormalFlipped());
    entries[i].envelope.dump(context);
    // Without tags and edges only the position, the flip flag and the envelope are printed, so
    // bodies that differ just in their tags can give the same text.
    if (!withFaceTagsAndEdges) continue;
    context.printf("      face tag=%d\n", face->getTag());
    dumpIndentedFaceHist(context, face, generator);
    for (DBG_ConstEdgeLoopIterShiftedByEnvelope it(face, DUMP_TOL); !it.isDone(); it.increment()) {
      dumpLoopEdge(context, it.data(), generator, /*withEnds=*/true, face);
    }
  }
}

// withFaceTagsAndEdges matters only for sorted faces; the stored order prints tags and edges
// regardless. Histories need both withHistory and a current generator in the geometry.
void dumpGeometryEdges(ADumpContext& context, Geometry const* geometry, bool sortFaces, bool withFaceTagsAndEdges,
                       bool withHistory) {
  context.printf("Dumping geometry ...\n");
  if (!geometry) return context.printf("   NULL !!!\n");
  GeomGenerator const* const generator = withHistory ? geometry->getCurGeomGenerator() : nullptr;
  if (sortFaces) {
    dumpFacesByEnvelope(context, *geometry, withFaceTagsAndEdges, generator);
  } else {
    dumpFacesInStoredOrder(context, *geometry, generator);
  }
}

// Geometries

void Geometry::dump(ADumpContext& context) const {
  GNode::dump(context);
  context.addIndent(2);
  context.printf("Geometry [m_geometryTag = %d]: has %d faces\n", m_geometryTag, m_faces.size());
  context.addIndent(2);
  // Rejects null as well as a GFace that is not a Face, so the messages about null faces cover
  // both cases.
  auto const isFace = [](GFace const* face) { return face && face->isKindOf(Face::s_GetARunTimeClass()); };
  for (int i = 0; i < m_faces.size(); ++i) {
    if (!isFace(m_faces[i])) {
      A_WARN(8, "Null face encountered in Geometry::dump.");
      context.printf("***** ERROR: null face *****\n");
      continue;
    }
    m_faces[i]->dump(context);
    context.printf("\n");
    // Prints nothing to the context; the regions are walked only to warn about entries that are
    // not faces.
    for (GFaceRegionIter region(m_faces[i]); !region.isDone(); region.increment()) {
      if (!isFace(region.current())) A_WARN(8, "Null face region encountered in Geometry::dump.");
    }
  }
  // Takes back both indents of 2 at once. The continue above stays inside the loop, so this line
  // is reached for bad faces too.
  context.addIndent(-4);
  context.flush();
}

namespace {

// Numbered tags, ten to a line.
void printTag(ADumpContext& context, int count, int tag) {
  // Breaks the line before counts 0, 10, 20 and so on, so the caller has to start at 0 and add one
  // per tag.
  if (count % 10 == 0) context.printf("\n   ");
  context.printf("%d)=%d,  ", count, tag);
}

void dumpTaggedFace(ADumpContext& context, Face const* face, GeomGenerator const& generator) {
  context.printf("\n   face tag=%4d - ", face->getTag());
  FaceHist hist;
  if (face->getTag() < 0) return context.printf("negative tag!!!");
  if (generator.getFaceHistForId(face->getTag(), &hist)) {
    context.printf("without history!!!");
    return A_WARN(8, "Unexpected");
  }
  printHistType(context, HistTypeNames::FaceNames, hist.getKeys()[0]);
  printHistKeys(context, hist);
  // Looks the history up in the opposite direction, from history to face. Since one history leads
  // to one face, two faces sharing a history cannot both pass, and the other is reported as
  // DIFFERENT.
  Face const* const registered = generator.getFaceForHist(hist);
  if (!registered) {
    context.printf(" face NOT registered");
  } else if (registered != face) {
    context.printf(" - DIFFERENT face is registered");
  }
}

// Has just the tag and not the edge, so unlike the face version it can tell whether some edge is
// registered for the history, but not whether it is the same one.
void dumpEdgeTag(ADumpContext& context, int tag, GeomGenerator const& generator) {
  context.printf("\n   edge tag=%4d - ", tag);
  EdgeHist hist;
  if (tag < 0) return context.printf("negative tag!!!");
  if (generator.getEdgeHistForId(tag, &hist)) {
    context.printf("without history");
    return A_WARN(8, "Unexpected");
  }
  printHistType(context, HistTypeNames::EdgeNames, hist.getKeys()[0]);
  printHistKeys(context, hist);
  if (!generator.getEdgeForHist(hist)) context.printf(" edge NOT registered");
}

}

void Geometry::dumpActiveFaceEdgeHistories(ADumpContext& context, bool withEdges,
                                           GeomGenerator const* generator) const {
  // The geometry's own generator wins; the argument is a fallback for when there is none.
  if (m_pCurGeomGenerator) generator = m_pCurGeomGenerator;
  int numFaces = 0, numNegative = 0, numEdges = 0;
  crs::Map<int, Face const*> faces;
  crs::Set<int> edgeTags;
  for (ConstActiveFaceIter it(this); !it.isDone(); it.increment()) {
    Face const* const face = it.data();
    ++numFaces;
    numNegative += face->getTag() < 0;
    // Faces that share a tag overwrite each other here, which leaves the map smaller than
    // numFaces.
    faces[face->getTag()] = face;
    if (!withEdges) continue;
    for (ConstEdgeLoopIter edge(face); !edge.isDone(); edge.increment()) {
      Face const* const other = edge.data()->getOtherFace(face);
      // A shared edge is met once from each of its faces but counted only from the one with the
      // higher tag: between faces 3 and 7 it counts at 7, not at 3. An edge without another face
      // counts where it is met. A box thus meets 24 edges and counts 12.
      numEdges += !other || other->getTag() < face->getTag();
      edgeTags.insert(edge.data()->getTag());
    }
  }
  // Fewer distinct tags than counted faces or edges means a tag is used twice, as with 6 faces and
  // 5 tags. The lists below are keyed by tag and would drop one silently, so nothing is listed.
  if (numFaces != int(faces.size()) || numEdges != int(edgeTags.size())) {
    return A_WARN(8, "Geometry has non-unique face and/or edge tags");
  }

  int count = 0;
  context.printf("Geometry has %d unique active face  tags...", numFaces);
  if (numNegative > 0) context.printf("   %d with negative tags", numNegative);
  for (auto const& [tag, face] : faces) {
    if (generator) {
      dumpTaggedFace(context, face, *generator);
    } else {
      printTag(context, count++, tag);
    }
  }
  context.printf("\n");
  if (!withEdges) return;

  // Restarts the numbering so that the edge tags begin at 0 on a new line.
  count = 0;
  context.printf("Geometry has %d active edges...", int(edgeTags.size()));
  for (int tag : edgeTags) {
    if (generator) {
      dumpEdgeTag(context, tag, *generator);
    } else {
      printTag(context, count++, tag);
    }
  }
  context.printf("\n");
}
