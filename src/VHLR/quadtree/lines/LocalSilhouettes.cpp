/*
 * Asks the view's local silhouette manager whether an edge takes the silhouette style, as a whole
 * or by segments. A whole edge is only flagged and stays in place. Otherwise the edge is cloned
 * for each segment that it meets, the clones are trimmed, and those in the silhouette style are
 * flagged.
 */
#include "VHLR/quadtree/lines/LocalSilhouettes.h"

#include "VHLR/quadtree/objects/ViewOfObject.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

bool EdgeVHLR::splitAtLocalSilhouettes(OwnerArr<LineVHLR>& pieces) {
  if (hasFlag(DONE | EXCLUDED | IN_CURRENT_STYLE)) return false;
  AuxDataVHLR const* const view = getViewRecord();
  if (!view) return false;
  LocalSilhouetteManager const& manager = view->getLocalSilhouetteManager();
  RetouchTableRec const* rec = nullptr;
  switch (manager.isLocalSilhouetteEdge(m_edge, getSilhouetteViewInfo(*this, view->isPerspective()), &rec,
                                        /*table=*/nullptr, /*elementRec=*/nullptr)) {
    case LocalSilhouetteManager::NO_SILHOUETTE:
      return false;
    case LocalSilhouetteManager::WHOLE_EDGE:
      setFlag(IN_SILHOUETTE_STYLE);
      return false;
    case LocalSilhouetteManager::BY_SEGMENTS:
      // Segments without a record can't be cut; this ends in the warning below and the edge stays
      // whole.
      if (!rec) break;
      splitAtRetouchSegments(*this, *rec, manager.m_styleId, pieces);
      return true;
    default:
      break;
  }
  return A_FAIL(false, 8, "LocalSilhouetteManager confused.");
}

void splitAtRetouchSegments(EdgeVHLR const& edge, RetouchTableRec const& rec, ElementId silhouetteStyle,
                            OwnerArr<LineVHLR>& pieces) {
  for (int i = -1; i < rec.getNumSegments(); ++i) {
    ElementId style;
    double start, end;
    rec.getSegment(i, &style, &start, &end);
    // Stopping here relies on segments that come in rising order.
    if (start > edge.m_end) break;
    if (edge.m_start > end) continue;
    Owner<LineVHLR> piece = edge.clone();
    // An edge object from 0.2 to 0.6 and a segment from 0.5 to 0.9 give a piece from 0.5 to 0.6.
    piece->m_start = std::max(start, edge.m_start);
    piece->m_end = std::min(end, edge.m_end);
    if (style == silhouetteStyle) piece->setFlag(LineVHLR::IN_SILHOUETTE_STYLE);
    pieces.append(std::move(piece));
  }
}
