/*
 * Sets the limits of the face tree and keeps out faces for which hasDepths is false.
 */
#include "VHLR/bsp/GBspTreeVhlr.h"

GBspTreeVhlr::GBspTreeVhlr(GOutputVhlr* output, Outline const& box, bool paintObjects)
    : GBspTree(box, /*maxDepth=*/16, /*objectsPerLeaf=*/48, /*minCellSize=*/2, /*epsilon=*/float(PAGE_EPS)),
      m_output(output),
      m_paintsObjects(paintObjects) {}

void GBspTreeVhlr::insert(GBspTreeObjVhlrBase* face) {
  if (face->hasDepths()) GBspTree::insert(face);
}
