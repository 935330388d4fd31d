/*
 * Turns the bodies of a model into an SVG page: a tree drawer sends them through a context that
 * drops hidden lines and into a recording context, whose polylines are then written in dots.
 * Outlines are marked on the edges of the model itself, so that step has to come before the
 * drawing and use the same view. Both functions take each subnode to be a GRep without checking
 * it.
 */
#include "Drawing.h"

#include <cmath>
#include <fstream>

#include "VHLR/printing/GContextVhlr.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GTreeDrawer.h"
#include "pictor/draw/LocalSilhouetteManager.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/Geometry.h"

void showOutlines(GGroup const& model, GView const& view) {
  SilhouetteViewInfo const eye(view, /*convexOnly=*/true);
  for (int i = 0; i < model.numSubNodes(); ++i) {
    Arr<Edge*> edges;
    static_cast<Geometry*>(static_cast<GRep const*>(model.getSubNode(i))->getGeometry())
        ->getEdges(edges, /*activeOnly=*/true);
    for (Edge* edge : edges) {
      int const answer = LocalSilhouetteManager().isLocalSilhouetteEdge(edge, eye, nullptr, nullptr, nullptr);
      // Other edges keep the type they had, so the marks of calls for several views add up.
      if (answer == LocalSilhouetteManager::WHOLE_EDGE) edge->setVisibleType(VT_VISIBLE);
    }
  }
}

void writeDrawing(std::string const& path, GGroup const& model, GView const& view, int width, int height,
                  double thickFrom) {
  Arr<GContextViewportInfo> viewports(1);
  viewports[0].view = &view;
  Arr<GDrawnElement> elements;
  for (int i = 0; i < model.numSubNodes(); ++i) {
    GDrawnElement& element = elements.extend();
    element.id = ElementId(i + 1);
    element.rep = static_cast<GRep const*>(model.getSubNode(i));
  }

  // The context passes on what can be seen.
  GRecordingContext page;
  GContextVhlr context(&page);
  // Edges lie right behind others in parallel views alone.
  context.setMaskCoincidentLines(view.getProjectionMethod() == ProjectionParallel);
  GTreeDrawer().draw(context, viewports, {0, 0, width, height}, elements);

  std::ofstream svg(path);
  svg << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 " << width << ' ' << height
      << "' fill='none' stroke='black' stroke-width='10' stroke-linecap='round' stroke-linejoin='round'>\n"
      << "<rect width='100%' height='100%' fill='white' stroke='none'/>\n";
  for (GRecordingContext::Entry const& line : page.log()) {
    if (line.type != GRecordingContext::POLYLINE) continue;
    bool isThick = true;
    svg << "<polyline points='";
    for (double const(&point)[3] : line.pnts) {
      XYZ onPage;
      view.getLocalToPage().transformPoint(point, onPage);
      // A line is thick only if each of its points has at least that depth; the default of 1e30
      // keeps lines thin.
      isThick = isThick && onPage.z >= thickFrom;
      // SVG counts y downwards: -300 on the page becomes 300, so -height to 0 fills the view box.
      svg << std::lround(onPage.x) << ',' << std::lround(-onPage.y) << ' ';
    }
    svg << (isThick ? "' stroke-width='30'/>\n" : "'/>\n");
  }
  svg << "</svg>\n";
}
