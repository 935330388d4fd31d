/*
 * Joins the grown projected boxes of a holder's faces, passing over faces that yield none.
 */
#include "VHLR/quadtree/run/HolderVHLR.h"

void computeFacesBox(HolderVHLR const& holder, Outline& box) {
  box.makeEmpty();
  for (int i = holder.m_faces.size() - 1; i >= 0; --i) {
    Outline faceBox;
    if (getGrownProjectedBox(*holder.m_faces[i], faceBox)) box.add(faceBox);
  }
}
