#include "gnodeutil/text/TextGeometry.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CheckAndFlipCurveLoops.h"
#include "curves/loops/CurveLoop.h"
#include "gnodeutil/text/TextBox.h"
#include "gnodeutil/text/TextLayout.h"
#include "gnodeutil/text/TextNodeFlags.h"
#include "gnodeutil/text/TextOutline.h"
#include "history/FaceHist.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "TextOutline";

namespace {

constexpr int FIRST_TAG = 100000;          // of the lines around the glyphs
constexpr int FIRST_UNITED_TAG = 1 << 30;  // of those around overlapping ones, apart: so the others keep their tags
constexpr int FIRST_GLYPH_TYPE = 1000;     // of histories: two for each glyph, the bottom's and the top's

Owner<CurveLoop> makeCurveLoop(Arr<XYZ> const& pnts, int* tag) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (int i = 0; i + 1 < pnts.size(); ++i) {
    Owner<GLine> line(new GLine(/*bounded=*/true, pnts[i], pnts[i + 1], -1));
    line->setTag((*tag)++);
    line->setFlag(GF_CARRIED_9, false);
    loop->append(line.release());
  }
  return loop;
}

// One entry for each glyph, which is empty where an earlier one has all of it.
Arr<OwnerArr<CurveLoop>> makeGlyphCurveLoops(TextOutline const& text, int tag, XYZ extents[4]) {
  Arr<PlacedGlyphLoops> glyphs;
  crs::Map<int, PlacedGlyphLoops> united;
  buildTextOutlineLoops(glyphs, text, extents, &united);
  int unitedTag = FIRST_UNITED_TAG;
  Arr<OwnerArr<CurveLoop>> loops(glyphs.size());
  for (int i = 0; i < glyphs.size(); ++i) {
    auto const found = united.find(i);
    if (found == united.end()) {
      for (Arr<XYZ> const& pnts : glyphs[i]) loops[i].append(makeCurveLoop(pnts, &tag));
      continue;
    }
    for (Arr<XYZ> const& pnts : found->second) loops[i].append(makeCurveLoop(pnts, &unitedTag));
    for (Arr<XYZ> const& pnts : glyphs[i]) tag += pnts.size() - 1;
  }
  return loops;
}

XYZ getTextNormal(TextOutline const& text) {
  XYZ normal;
  text.getTransform().transformVector(XYZ(0, 0, 1), normal);
  return normal;
}

// A transform may move the letters out of the plane of their insertion point.
Plane getTextPlane(TextOutline const& text) {
  XYZ moved;
  text.getTransform().transformPoint(XYZ(), moved);
  return Plane(getTextNormal(text), XYZ(text.getInsertionPoint()) + moved);
}

XYZ getFlatBoxOffset(TextOutline const& text) { return getTextNormal(text) * (0.25 * text.getHeight()); }

CheckAndFlipCurveLoopsOptions getLoopOptions(Geometry const& geom) {
  return CheckAndFlipCurveLoopsOptions()
      .setUseOldIntersectors(geom.useOldIntersectors())
      .setDoInHouseAccuracyCheck(true);
}

Face* addTextFace(Geometry* geom, OwnerArr<CurveLoop> const& loops, Plane const& plane, FaceHist const& hist,
                  int edgeKey2, int edgeKey3) {
  return geom->addFace(loops, plane, &hist, edgeKey2, edgeKey3, /*twoSided=*/true, /*edgeCurves=*/nullptr,
                       /*projectionDir=*/nullptr, /*edgesById=*/nullptr, /*normalFlipped=*/false,
                       /*useCurveIdsAsTags=*/false, /*bAttachFaceToGeom=*/true, /*auxEdgeKey0=*/1);
}

// Loops that touch in a point, as those of "ţ" in DejaVu Sans, don't pass the check, and that leaves them as they run in the
// font: all of them right, or none.
Err orientLoops(OwnerArr<CurveLoop> const& loops, XYZ const& normal, CheckAndFlipCurveLoopsOptions const& options) {
  Err const err = checkAndFlipCurveLoops(loops, normal, options);
  if (!err) return err;
  XYZ start;
  loops[0]->first()->getEnd(0, start);
  Geometry scratch{TessEpsCntrl()};
  Face const* const face = addTextFace(&scratch, loops, Plane(normal, start), FaceHist(), -1, -1);
  if (face && face->computeArea(/*allowNegative=*/true) < 0)
    for (int i = 0; i < loops.size(); ++i) loops[i]->flip();
  return err;
}

}

Err createFacesFromTextOutline(TextOutline const& text, Geometry* geom, Geometry* textBoxGeom) {
  XYZ extents[4];
  Arr<OwnerArr<CurveLoop>> const glyphs = makeGlyphCurveLoops(text, FIRST_TAG, extents);
  if (glyphs.empty()) return A_FAIL(ERR_FAILURE, 8, " Empty Text Outline ");

  XYZ const normal = getTextNormal(text);
  Plane const plane = getTextPlane(text);
  CheckAndFlipCurveLoopsOptions const options = getLoopOptions(*geom);
  for (int i = 0; i < glyphs.size(); ++i) {
    if (glyphs[i].empty()) continue;
    if (orientLoops(glyphs[i], normal, options)) A_WARN(8, "invalid curveloop in 'createFacesFromTextOutline'");
    FaceHist const hist(FIRST_GLYPH_TYPE + 1 + 2 * i, i, -1);
    if (!addTextFace(geom, glyphs[i], plane, hist, 0, i)) return ERR_FAILURE;
  }
  addTextBoxFaces(textBoxGeom, extents, getFlatBoxOffset(text));
  return ERR_SUCCESS;
}

Err createFaceFromTextOutline_old(TextOutline const& text, Geometry* geom, Geometry* textBoxGeom) {
  XYZ extents[4];
  OwnerArr<CurveLoop> loops;
  for (OwnerArr<CurveLoop>& glyph : makeGlyphCurveLoops(text, /*tag=*/0, extents)) loops.appendAll(std::move(glyph));
  if (loops.empty()) return A_FAIL(ERR_FAILURE, 8, " Empty Text Outline ");

  XYZ const normal = getTextNormal(text);
  if (orientLoops(loops, normal, getLoopOptions(*geom)))
    A_WARN(5, "invalid curveloop in 'createFaceFromTextOutline_old'");
  FaceHist const hist(FIRST_GLYPH_TYPE + 1, 0, -1);
  if (!addTextFace(geom, loops, getTextPlane(text), hist, -1, -1)) return ERR_FAILURE;
  addTextBoxFaces(textBoxGeom, extents, getFlatBoxOffset(text));
  return ERR_SUCCESS;
}

Err create3DText(TextOutline const& text, double depth, Geometry* geom, Geometry* textBoxGeom) {
  A_REQUIRE(geom && textBoxGeom, ERR_BAD_ARGUMENTS);
  XYZ extents[4];
  Arr<OwnerArr<CurveLoop>> const glyphs = makeGlyphCurveLoops(text, FIRST_TAG, extents);
  if (glyphs.empty()) return A_FAIL(ERR_FAILURE, 8, " Empty Text Outline ");

  XYZ direction = depth < 0 ? -getTextNormal(text) : getTextNormal(text);
  (void)direction.unit();  // the depth isn't scaled
  depth = std::fabs(depth);
  CheckAndFlipCurveLoopsOptions const options = getLoopOptions(*geom).setCheckDegen(false);
  for (int i = 0; i < glyphs.size(); ++i) {
    if (glyphs[i].empty()) continue;
    if (orientLoops(glyphs[i], direction, options)) A_WARN(8, "invalid curveloop in 'create3DText'");
    int const bottomType = FIRST_GLYPH_TYPE + 2 * i;
    if (geom->extrudeCurveLoops(glyphs[i], direction, depth, bottomType, bottomType + 1, i, i, ElementId(), ElementId(),
                                /*referenceCurve=*/nullptr))
      return ERR_FAILURE;
  }
  for (GFaceIter it(geom); !it.isDone(); it.increment()) {
    it.current()->setFlag(GF_CARRIED_9, false);
    clearCarriedBitOfEdges(*it.current());
  }
  addTextBoxFaces(textBoxGeom, extents, direction * depth);
  return ERR_SUCCESS;
}
