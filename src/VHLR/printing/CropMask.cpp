// A viewport that is cropped to a polygon hides everything outside it: a mask in front of the view, with the polygon as its
// hole.
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GProcessorVhlr.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/DrawDebugModes.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// The mask goes beyond the page, and beyond a polygon that leaves it.
static constexpr int PAGE_MARGIN = 1;
// The outer loop must enclose the hole without touching it. For a polygon that reaches past the
// page the page margin doesn't ensure this, so its own enlarged box is added.
static constexpr double POLYGON_MARGIN_FACTOR = 1.01;

// Its first line ends in the first corner.
static Owner<CurveLoop> makeLoop(Arr<UV> const& corners) {
  // There are as many lines as corners. For i = 0 the line comes from the last corner, which
  // closes the loop without repeating a point in the input.
  Owner<CurveLoop> loop(new CurveLoop);
  for (int i = 0; i < corners.size(); ++i) {
    UV const &from = corners[i ? i - 1 : corners.size() - 1], &to = corners[i];
    GLine const line(XYZ(from.u, from.v, 0), XYZ(to.u, to.v, 0));
    loop->appendCopy(&line);
  }
  return loop;
}

// Null when the polygon bounds nothing.
static Owner<FacetedTopology> makeMask(CRect const& rect, Arr<double[2]> const& cropPolygon) {
  Envelope polygonBox;
  polygonBox.updateEnvelopeForPnts(cropPolygon);
  (void)polygonBox.inflate(POLYGON_MARGIN_FACTOR);
  // The rectangle has y pointing down and the page has y pointing up, so top and bottom change
  // places with their signs. A top of 0 and a bottom of 600 give a box from -601 to 1.
  Envelope box(UV(rect.left - PAGE_MARGIN, -(rect.bottom + PAGE_MARGIN)),
               UV(rect.right + PAGE_MARGIN, -(rect.top - PAGE_MARGIN)));
  box.updateEnvelopeForEnv(polygonBox);

  Arr<UV> outer;
  // Corner 0 goes last, so that outer.back() is the point where the loop's first line starts. The
  // same point serves as the origin of the plane.
  for (int const corner : {1, 2, 3, 0}) box.getCorner(corner, outer.extend());
  Arr<UV> inner;
  for (double const(&corner)[2] : cropPolygon) inner.append(UV(corner));
  OwnerArr<CurveLoop> loops;
  loops.append(makeLoop(outer));
  loops.append(makeLoop(inner));

  Geometry geometry{TessEpsCntrl()};
  XYZ const origin(outer.back().u, outer.back().v, 0);
  Face const* const face = geometry.addFace(loops, Plane(XYZ(0, 0, 1), origin), /*pNewFaceHist=*/nullptr);
  // Without a face or its facets there is no mask, and drawNonRectangularCropRegion then leaves
  // the view uncropped by the polygon.
  if (!face) return nullptr;
  FacetCntrl cntrl;
  cntrl.m_interpolateBoundary = true;
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  return face->facet(cntrl, facets) ? std::move(facets) : nullptr;
}

void GContextVhlr::drawNonRectangularCropRegion(SiftLayer layer) {
  // The mask hides lines by being one more face among those collected, so it is added in the
  // polygon pass only and needs the processor of the view.
  if (!(layer & SiftPolygonPass) || !m_processor || !getViewportInfo()) return;
  if (Owner<FacetedTopology> const mask = makeMask(getViewportPassInfo()->rect, getViewportInfo()->cropPolygon))
    addCropMask(*mask);
}

void GContextVhlr::addCropMask(FacetedTopology const& mask) {
  // The mask has a viewport attribute and an element attribute of its own, as it belongs to no
  // element. Both members still hold them on return; drawElementNodeBegin replaces the element's.
  m_viewportAttr = new GViewportAttrVhlr;
  m_viewportAttr->m_hidesCoincidentLines = m_maskCoincidentLines || DebugModes::GfxUseFloatFacetedTopolForVHLR.isSet();
  m_crElementAttr =
      new GElementAttrVhlr(m_viewportAttr.get(), /*elementInfo=*/nullptr, SiftPassMask | SiftModelDefault);
  m_crElementAttr->m_flags = GElementAttrVhlr::EF_MARKED | GElementAttrVhlr::EF_CROP_MASK;
  RefPtr<GPolymeshAttrVhlr> const attr(new GPolymeshAttrVhlr(m_crElementAttr.get()));
  // The bits outside COLOR_MASK are dropped: createPolymeshAttr sets them for faces that are
  // forced to be transparent.
  attr->m_color = getViewportPassInfo()->viewport->color & COLOR_MASK;

  Arr<double[2]> uvs;
  for (UV const& uv : {UV(0, 0), UV(1, 0), UV(0, 1)}) uvs.append(uv);
  Arr<double[3]> corners(3);
  for (int i = 0; i < mask.numFacets(); ++i) {
    int indices[3];
    mask.getFacet(i, indices);
    for (int k = 0; k < 3; ++k) mask.getPoint(indices[k], corners[k]);
    m_processor->addPolygon(attr.get(), &corners, &uvs);
  }
}
