// How a broken view is laid out on the page.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class BoundedSpace;

// With fewer than two parts the view is drawn whole.
class ViewLayout {
 public:
  // What lies in the rectangle of the whole view is drawn moved by the shift.
  struct Part {
    double lo[2], hi[2], shift[2];
  };
  Arr<Part> m_parts;

  int numParts() const { return m_parts.size(); }
  // Move a point by the shift of the part that holds it, or else of the nearest one. Each undoes the other inside the
  // parts. Only the point is read.
  void wholeToBroken(double p[3], double, Trf4 const&, BoundedSpace const&) const;
  void brokenToWhole(double p[3], double, Trf4 const&, BoundedSpace const&) const;
};
