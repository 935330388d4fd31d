// A piece of the intersection of a face with a surface.
#pragma once

#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"

class ADumpContext;

// Runs through the face from one point of its boundary to another. It must not outlive the face.
class FaceSurfXSeg {
 public:
  Arr<EdgePnt> m_edgePnts;    // side 0: on the face's surface, side 1: on the other one
  PntOnEdge m_pntsOnEdge[2];  // where it starts and ends
  bool m_is3DArc = false;     // a circular arc in space
  int m_tag = -1;             // the caller's
  bool m_bOriented = false;   // runs from where the oriented intersection curve enters the face to where it leaves

  void flip();  // the sides of the points stay
  PntOnEdge const& getPntOnEdge(int i) const;
  int getTag() const { return m_tag; }
  bool is3DArc() const { return m_is3DArc; }
  bool isOriented() const { return m_bOriented; }
  void dump(ADumpContext& context) const;
};
