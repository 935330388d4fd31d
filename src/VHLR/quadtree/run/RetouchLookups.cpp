/*
 * Finds the retouch record of a node by adding its tag to the pick for the time of the lookup.
 * isEdgeRetouched builds on this and decides whether the style found there differs from the usual
 * one.
 */
#include "VHLR/quadtree/run/RetouchLookups.h"

#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/GRepCollectorVHLR.h"
#include "pictor/nodes/brep/GFace.h"

RetouchTableRec const* GRepCollectorVHLR::findRetouchRecord(GNode const* node, RetouchTableKey::PickPart part) {
  RetouchTable const* const table = m_retouched ? m_view->getRetouchTable() : nullptr;
  return table ? findRetouchRecordForPick(node, *table, m_pick, part) : nullptr;
}

RetouchTableRec const* findRetouchRecordForPick(GNode const* node, RetouchTable const& table, Pick& pick,
                                                RetouchTableKey::PickPart part) {
  if (!pick.pushTag(node->getTag())) return nullptr;
  RetouchTableRec const* const rec = table.getRec(RetouchTableKey(pick, part));
  // Gives the pick back as it came; after a failed push there is nothing to take off.
  pick.popTag();
  return rec;
}

bool isEdgeRetouched(GEdge const* edge, double t, AuxDataVHLR const& view, bool enabled, Pick const& pick) {
  RetouchTable const* const table = enabled ? view.getRetouchTable() : nullptr;
  if (!table) return false;
  Pick path = pick;
  // An edge without a tag is looked up through its two faces, with the part saying which edge is
  // meant. There any record counts, whatever its style.
  if (edge->getTag() == -1) {
    RetouchTableKey::PickPart const part = RetouchTableKey::getPartFromEdge(edge);
    for (int side : {0, 1}) {
      GFace const* const face = edge->getFace(side);
      if (face && findRetouchRecordForPick(face, *table, path, part)) return true;
    }
    return false;
  }
  RetouchTableRec const* const rec = findRetouchRecordForPick(edge, *table, path, RetouchTableKey::PP_NODE);
  if (!rec) return false;
  int segment;
  // A record can hold several styles along the edge; the one at t counts.
  rec->whichSegment(t, &segment);
  ElementId const style = rec->getGStyleId(segment);
  return style != -1 && style != table->m_currentStyleId;
}
