/*
 * Works on whole geometries: takes their nodes out of the generator's table of tags, resets
 * styles, compares the faces of two geometries, tags what a cut has made and hides edges across
 * smooth joins. The functions keep no state between calls and change the geometry in place.
 * Cleaning and resetting go through FaceIter and getAllEdges and skip null entries, while
 * comparing and hiding visit active faces.
 */
#include "geomops/shells/GeometryServices.h"

#include <unordered_map>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceChecks.h"
#include "history/GeomGenerator.h"
#include "history/GeomTable.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/nodes/TransparencyFlags.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryUtil";

bool geomIsEmpty(Geometry const* geom) { return ConstActiveFaceIter(geom).isDone(); }

// The table of tags

static GeomTable* getTableOfMembers(Geometry* geom) {
  // Null without a generator or without faces; both callers then do nothing.
  GeomGenerator* const generator = geom->getCurGeomGenerator();
  return generator && geom->m_faces.size() > 0 ? generator->getGeomTableForWrite() : nullptr;
}

void cleanGeometryFromGeomTable(Geometry* geom) {
  if (GeomTable* const table = getTableOfMembers(geom)) geom->clearGeomTableOfMembers(table);
}

void cleanGeometryFromGeomTableWithCheck(Geometry* geom) {
  GeomTable* const table = getTableOfMembers(geom);
  if (!table) return;
  auto const forget = [&](GNode const* node) {
    // A negative tag means untagged and must not be used as a key. Comparing the pointers protects
    // an entry that now belongs to another node: if tag 7 leads to a face of a newer geometry, it
    // stays.
    if (node->getTag() >= 0 && table->getGNode(node->getTag()) == node) table->clearGeomPointerForId(node->getTag());
  };
  for (FaceIter it(geom); !it.isDone(); it.increment()) {
    if (it.data()) forget(it.data());
    for (GFaceRegionIter region(it.data()); !region.isDone(); region.increment()) {
      if (region.current()) {
        forget(region.current());
      } else {
        A_WARN(5, "Null face region pointer.");
      }
    }
  }
  Arr<Edge*> edges;
  geom->getAllEdges(&edges);
  for (Edge const* edge : edges) {
    if (edge) forget(edge);
  }
}

// Tags and styles

void clearGeometryOfCategoriesAndStyles(Geometry* geom, bool clearFaceFlag) {
  if (!geom) return A_WARN(8, "Abused by bad arguments");
  geom->setGStyleId(ElementId());
  for (FaceIter it(geom); !it.isDone(); it.increment()) {
    Face* const face = it.data();
    if (!face) continue;
    face->setRenderStyleId(ElementId());
    face->setGStyleId(ElementId());
    if (clearFaceFlag) face->setFlag(GF_TRANSPARENT, false);
  }
  Arr<Edge*> edges;
  geom->getAllEdges(&edges);
  for (Edge* edge : edges) {
    if (edge) edge->setGStyleId(ElementId());
  }
}

// With old tags 3 and 4, and new tags 3 (reshaped), 4 (unchanged) and 9, this adds 3 and 9. Tags
// that exist only in the old geometry aren't reported.
void getGeometryFaceChanges(Geometry const* oldGeom, Geometry const* newGeom, crs::Set<int>* tags) {
  std::unordered_map<int, Face const*> oldFaces;  // the last one of each tag
  for (ConstActiveFaceIter it(oldGeom); !it.isDone(); it.increment()) oldFaces[it.data()->getTag()] = it.data();
  for (ConstActiveFaceIter it(newGeom); !it.isDone(); it.increment()) {
    auto const old = oldFaces.find(it.data()->getTag());
    if (old == oldFaces.end() || !areFacesCongruent(it.data(), old->second, newGeom->getTessEpsCntrl())) {
      tags->insert(it.data()->getTag());
    }
  }
}

// Tags the edges of a region that border on nothing else.
static void tagOpenEdges(GFace const* region, int tag) {
  for (EdgeLoopIter it(region); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    // Edges that already have a tag keep it, so with a tag that isn't negative a second visit to
    // the same region changes nothing.
    if (edge->getTag() < 0 && !edge->getOtherFace(region)) edge->setTag(tag);
  }
}

// Expects the edges of the cut face to be untagged and to have a face on their other side. A
// failure part of the way leaves the tags set so far in place.
Err tagCutFaceAndEdges(Face& cutFace, int faceTag, int cutEdgeTag, int sideEdgeTag) {
  cutFace.setTag(faceTag);
  for (EdgeLoopIter it(&cutFace); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    if (edge->getTag() >= 0) {
      return A_FAIL(ERR_FAILURE, 8, "tagCutFaceAndEdges: Unexpected. Cut edge should be untagged.");
    }
    edge->setTag(cutEdgeTag);
    Face const* const sideFace = edge->getOtherFace(&cutFace);
    if (!sideFace) return A_FAIL(ERR_FAILURE, 8, "tagCutFaceAndEdges: Unexpected. NULL sideface of cut edge.");
    // Two cut edges may share a side face, whose regions are then walked twice; tagOpenEdges
    // tolerates that.
    for (GFaceRegionIter region(sideFace); !region.isDone(); region.increment()) {
      if (region.current()) tagOpenEdges(region.current(), sideEdgeTag);
    }
  }
  return ERR_SUCCESS;
}

void hideEdgesBetweenTangentFaces(GBRep const* brep, crs::Set<int> const* edgeTags, double angleTol) {
  for (ActiveFaceIter face(brep); !face.isDone(); face.increment()) {
    for (EdgeLoopIter it(face.data()); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      // An edge is reached from both of its faces; the preferred one handles it. Edges with
      // another visible type than VT_VISIBLE keep theirs.
      if (!edge->isPreferredFace(face.data()) || edge->getVisibleType() != VT_VISIBLE) continue;
      if (edgeTags && !edgeTags->count(edge->getTag())) continue;
      if (edgeFacesAreTangent(edge, angleTol, /*ignoreOrientation=*/false)) edge->setVisibleType(VT_HIDDEN);
    }
  }
}
