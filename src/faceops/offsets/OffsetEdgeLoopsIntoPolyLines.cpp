#include "faceops/offsets/OffsetEdgeLoopsIntoPolyLines.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

static void appendPnts(Edge const* edge, int side, Face const& face, double distance, bool skipFirst, Arr<XYZ>* pnts) {
  for (int i = skipFirst ? 1 : 0; i < edge->numPnts(); ++i) {
    XYZ pnt, normal;
    face.evaluate(getPntAlongLoop(edge, side, i), pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    pnts->append(std::abs(distance) > DOUBLE_EPS ? pnt + normal * distance : pnt);
  }
}

Err offsetEdgeLoopsIntoPolyLines(Face const* face, double distance, OwnerArr<GPolyLine>* polylines) {
  if (!face || !polylines) return ERR_BAD_ARGUMENTS;
  polylines->clear();
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Arr<XYZ> pnts;
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      int const side = getSideOfFace(it.data(), face);
      if (side < 0) {
        A_WARN(8, "Very strange");
        continue;
      }
      appendPnts(it.data(), side, *face, distance, /*skipFirst=*/it.data() != loop->first(), &pnts);
    }
    Owner<GPolyLine> polyline(new GPolyLine);
    polyline->setCoord(pnts);
    polylines->append(std::move(polyline));
  }
  return ERR_SUCCESS;
}
