#include "gnodeutil/text/TextBox.h"

#include "gnodeutil/text/TextNodeFlags.h"
#include "history/FaceHist.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static constexpr int TEXT_BOX_FACE = 6;  // the type of their history

void addTextBoxFaces(Geometry* geom, XYZ const (&corners)[4], XYZ const& offset) {
  auto const& [bottomLeft, topLeft, topRight, bottomRight] = corners;
  auto const middle = [](XYZ const& a, XYZ const& b) { return (a + b) * 0.5; };
  XYZ const along = topRight - topLeft;
  struct {
    XYZ from, to, direction;
  } const walls[] = {
      {bottomLeft, topLeft, offset},
      {topLeft, topRight, offset},
      {topRight, bottomRight, offset},
      {bottomRight, bottomLeft, offset},
      {middle(bottomLeft, topLeft), middle(topRight, bottomRight), offset},
      {middle(bottomLeft, bottomRight), middle(topLeft, topRight), offset},
      {bottomLeft, topLeft, along},
      {bottomLeft + offset, topLeft + offset, along},
  };
  for (int k = 0; k < int(std::size(walls)); ++k) {
    GLine const line(/*bounded=*/true, walls[k].from, walls[k].to, k);
    FaceHist const hist(TEXT_BOX_FACE, k, -1);
    Face* const face = geom->addExtrudedFace(&line, walls[k].direction, &hist, k, /*twoSided=*/true);
    if (!face) continue;
    face->setFlag(GF_CARRIED_9, true);
    face->setVisibleType(VT_1);
    face->setEdgesVisibleType(VT_5);
    clearCarriedBitOfEdges(*face);
  }
}
