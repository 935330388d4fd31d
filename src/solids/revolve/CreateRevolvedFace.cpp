#include "solids/revolve/CreateRevolvedFace.h"

#include <cmath>

#include "history/HistTypes.h"
#include "solids/revolve/RevolvedFaceBuilder.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

// The loop is closed without an arc where the profile meets the axis.
Err addArcs(RevolvedFaceBuilder& builder, EdgeHist const& hist) {
  for (int end : {1, 0}) {
    double const radius = builder.getArcRadius(end);
    if (radius <= DOUBLE_EPS) continue;
    Arr<EdgePnt> pnts;
    if (Err const err = builder.resizeForArc(radius, &pnts)) return err;
    builder.placeArc(end, /*side=*/0, pnts);
    Edge* const arc = builder.addArc(hist, /*isFlipped=*/end == 0, pnts);
    arc->insertAfter(builder.getProfileEdge(1 - end), builder.getFace(), /*updateEnvelopes=*/true);
  }
  return ERR_SUCCESS;
}

}

Err createRevolvedFace(Geometry* geometry, GCurve const* profile, double const* origin, double const* xAxis,
                       double const* yAxis, double const* zAxis, double startAngle, double endAngle,
                       FaceHist const* faceHist, int edgeKey, bool twoSided, Face** result,
                       CreateRevolvedSolidOptions const* options) {
  if (result) *result = nullptr;
  double const angle = endAngle - startAngle;
  if (!std::isfinite(angle)) return ERR_TOPOLOGY;
  if (std::fabs(angle) > FULL_TURN_BOUND) {
    double const middle = (startAngle + endAngle) / 2;
    if (Err const err = createRevolvedFace(geometry, profile, origin, xAxis, yAxis, zAxis, startAngle, middle, faceHist,
                                           edgeKey, twoSided, result, options)) {
      return err;
    }
    return createRevolvedFace(geometry, profile, origin, xAxis, yAxis, zAxis, middle, endAngle, faceHist, edgeKey,
                              twoSided, result, options);
  }

  Frame frame;
  Trf turn;
  if (turnFrame(Frame(origin, xAxis, yAxis, zAxis), startAngle, &frame, &turn)) return ERR_TOPOLOGY;
  Owner<GCurve> const turned = profile->copy();
  if (turned->transform(turn)) return ERR_TOPOLOGY;

  RevolvedFaceBuilder builder(geometry, frame, turned.get(), angle);
  if (builder.addFace(faceHist, options)) return ERR_TOPOLOGY;
  Face* const face = builder.getFace();
  if (twoSided) face->setFlag(GF_TWO_SIDED, true);
  EdgeHist const profileHist(CurveProjection, 0, edgeKey, -1);
  if (builder.addProfileEdges(profileHist, profileHist, /*swapEnds=*/false)) return ERR_TOPOLOGY;
  if (addArcs(builder, EdgeHist(SweptEdge, turned->getTag(), edgeKey, -1))) {
    geometry->removeFace(face, /*makeInactive=*/false);
    return ERR_TOPOLOGY;
  }
  EdgeLoop* const loop = builder.getLoop();
  if (loop->shouldBeCCW(/*face=*/nullptr) != loop->isCCW()) loop->flipDir(/*pairwise=*/true);
  if (result) *result = face;
  return ERR_SUCCESS;
}
