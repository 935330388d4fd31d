/*
 * Appends tagged curves for the edges of a body or for the twelve edges of a box. Both functions
 * fill the leading keys of a CurveHist from their arguments and set the last one anew for each
 * curve, before the generator turns them into a tag. Without a generator the tag is a count or the
 * tag of the edge.
 */
#include "gnodeutil/EdgesAsCurves.h"

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "OtherUtils";

// An edge between two faces belongs to the one with the smaller tag. Where tags are missing or equal both may claim it; the
// walk then takes it from the first.
static bool belongsTo(Edge const& edge, Face const& face) {
  // Of tags 3 and 7 the face with 3 takes the edge: 7 >= 3 holds, 3 >= 7 doesn't. An edge with the
  // same face on both sides isn't claimed.
  Face const* const other = edge.getOtherFace(&face);
  return !other || (other != &face && (other->getTag() < 0 || other->getTag() >= face.getTag()));
}

void appendEdgesAsCurves(Geometry const* geom, OwnerArr<GNode>* curves, bool numberByCount, GeomGenerator* generator,
                         int hist0, int hist1, int hist2, int hist3) {
  if (!geom || !curves || (generator && hist0 < 0)) {
    A_WARN(8, "Abused by bad arguments");
    return;
  }
  CurveHist hist;
  int numKeys = 0;
  // hist0 always counts; the first -1 after it ends the list. 5, 2, -1, -1 fill two keys, and the
  // number of the edge becomes the third.
  for (int const key : {hist0, hist1, hist2, hist3}) {
    if (numKeys > 0 && key == -1) break;
    hist.getKeys()[numKeys++] = key;
  }

  crs::Set<Edge const*> taken;
  for (ConstActiveFaceIter faces(geom); !faces.isDone(); faces.increment()) {
    Face const* const face = faces.data();
    for (ConstEdgeLoopIter edges(face); !edges.isDone(); edges.increment()) {
      Edge const* const edge = edges.data();
      // An edge is marked as taken before its conversion, so a failed one isn't tried again from
      // the other face.
      if (!belongsTo(*edge, *face) || !taken.insert(edge).second) continue;
      Owner<GCurve> curve = edge->convertToCrv(face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                               /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
      if (!curve) {
        A_WARN(8, "Did not manage to convert curve");
        continue;
      }
      // The count includes what curves held before the call; edges that were skipped leave no gap.
      int const number = numberByCount ? curves->size() : edge->getTag();
      hist.getKeys()[numKeys] = number;
      curve->setTag(generator ? generator->updateForCurve(curve.get(), hist) : number);
      curves->append(std::move(curve));
    }
  }
}

int appendOutlineEdgesAsCurves(Outline const* box, OwnerArr<GNode>* curves, GeomGenerator* generator, int hist0,
                               int hist1, int hist2, int hist3, int hist4) {
  if (!box || !curves || (generator && (hist0 < 0 || hist1 < 0))) return A_FAIL(-1, 8, "Abused by bad arguments");
  CurveHist hist;
  // Moves on to the last key given, which then counts the lines: with 5, 2, 10 it runs from 10 to
  // 21, and 22 is returned if there is a generator.
  int* counter = hist.getKeys();
  *counter = hist0;
  *++counter = hist1;
  for (int const key : {hist2, hist3, hist4}) {
    if (key < 0) break;
    *++counter = key;
  }

  double const* const corners[2] = {box->m_min, box->m_max};
  // Four lines along z, then y, then x, each four starting at the upper ends of the other two
  // axes; the tags follow this order.
  for (int along = 2; along >= 0; --along) {
    int const a = (along + 1) % 3, b = (along + 2) % 3;
    for (int const endA : {1, 0}) {
      for (int const endB : {1, 0}) {
        XYZ from, to;
        from[along] = corners[0][along];
        to[along] = corners[1][along];
        from[a] = to[a] = corners[endA][a];
        from[b] = to[b] = corners[endB][b];
        Owner<GLine> line(new GLine(from, to));
        line->setTag(generator ? generator->updateForCurve(line.get(), hist) : curves->size());
        ++*counter;
        curves->append(std::move(line));
      }
    }
  }
  return generator ? *counter : curves->size();
}
