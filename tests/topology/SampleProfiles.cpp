/*
 * Chains lines or half circles into closed loops whose curves get consecutive ids, so that tests
 * can look up what grew from each curve.
 */
#include "topology/SampleProfiles.h"

#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

Owner<CurveLoop> makePolygonLoop(std::vector<XYZ> const& corners, int firstId) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (size_t i = 0; i < corners.size(); ++i) {
    // The modulo joins the last corner to the first.
    loop->append(new GLine(corners[i], corners[(i + 1) % corners.size()], firstId + static_cast<int>(i)));
  }
  return loop;
}

Owner<CurveLoop> makeCircleLoop(double radius, int firstId) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (int half : {0, 1}) {
    double const angles[2] = {half * PI, (half + 1) * PI};
    loop->append(new GArc(XYZ(), radius, XYZ(1, 0, 0), XYZ(0, 1, 0), angles, firstId + half));
  }
  return loop;
}
