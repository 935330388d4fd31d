#include "pictor/draw/LocalSilhouetteManager.h"

#include "pictor/nodes/brep/GFace.h"

static bool facesViewer(GFace const& face, double const* uv, SilhouetteViewInfo const& view) {
  XYZ pnt, normal, toViewer;
  face.evaluate(uv, pnt, nullptr, nullptr, normal);
  view.getViewDirThroughPoint(pnt, toViewer);
  return vecDot(normal, toViewer) > 0;
}

int LocalSilhouetteManager::isLocalSilhouetteEdge(GEdge const* edge, SilhouetteViewInfo const& view,
                                                  RetouchTableRec const**, RetouchTable const*,
                                                  RetouchTableRec const*) const {
  EdgePnt middle;
  if (!edge || !edge->getFace(0) || !edge->getFace(1) || edge->evalUV(0.5, &middle)) return NO_SILHOUETTE;
  bool const first = facesViewer(*edge->getFace(0), middle[0], view);
  return first != facesViewer(*edge->getFace(1), middle[1], view) ? WHOLE_EDGE : NO_SILHOUETTE;
}

bool LocalSilhouetteManager::noLocalSilhouettesOnGRep(StyleSettings const*, GRep const*) const { return false; }
