// What the rings around faces are made of.
#pragma once

#include "pictor/nodes/GNode.h"

// An element of a ring: an edge, or the loop node that heads it.
//
// The ring of loop L on face F with the edges e1 ... ek: L.next = e1, e1.prev = L, ..., ek.next = L, L.prev = ek, each
// link on F's side of its edge. An edge stands in at most one ring a side; an empty loop points to itself or to null.
class GEdgeBase : public GNode {
  A_RUNTIME(GEdgeBase, GNode)

  virtual bool isLoop() const = 0;
  // The link on that face's side.
  virtual void setNext(GEdgeBase* node, GFace* face) = 0;
  virtual void setPrev(GEdgeBase* node, GFace* face) = 0;
};
