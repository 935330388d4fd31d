// One surface of each kind, also with a left-handed frame and with a false orientation flag, for checks that hold for all.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "basalt/Vectors.h"
#include "surfaces/ConeSurf.h"
#include "surfaces/CylSurf.h"
#include "surfaces/Plane.h"

struct SurfaceKind {
  std::string name;
  std::function<Owner<Surface>()> make;
  double lo[2], hi[2];  // a regular part of the parameter domain
};

// An orthonormal frame that is aligned with nothing; z changes sign when left-handed.
inline Frame getObliqueFrame(bool leftHanded) {
  XYZ x(2, 1, -2), y(2, -2, 1);
  x = x * (1.0 / 3);
  y = y * (1.0 / 3);
  XYZ z;
  vecCross(x, y, z);
  return Frame(XYZ(1.5, -2, 0.75), x, y, leftHanded ? -z : z);
}

inline std::vector<SurfaceKind> getSurfaceKinds() {
  std::vector<SurfaceKind> kinds;
  auto const add = [&kinds](std::string const& name, UV lo, UV hi, std::function<Owner<Surface>(Frame const&)> make) {
    for (bool const leftHanded : {false, true})
      for (bool const oriented : {true, false})
        kinds.push_back({name + (leftHanded ? "LeftHanded" : "") + (oriented ? "" : "Reversed"),
                         [=] {
                           Owner<Surface> surface = make(getObliqueFrame(leftHanded));
                           if (!oriented) surface->reverseOrientation();
                           return surface;
                         },
                         {lo.u, lo.v},
                         {hi.u, hi.v}});
  };
  add("Plane", UV(-3, -2), UV(4, 5),
      [](Frame const& f) { return Owner<Surface>(new Plane(f.m_x, f.m_y, f.m_z, f.m_origin)); });
  add("Cylinder", UV(0.1, -2), UV(6.1, 3),
      [](Frame const& f) { return Owner<Surface>(new CylSurf(f.m_x, f.m_y, f.m_z, f.m_origin, 2)); });
  add("Cone", UV(0.1, 0.5), UV(6.1, 4),
      [](Frame const& f) { return Owner<Surface>(new ConeSurf(f.m_x, f.m_y, f.m_z, f.m_origin, 0.6)); });
  add("ConeOpeningBackwards", UV(0.1, 0.5), UV(6.1, 4),
      [](Frame const& f) { return Owner<Surface>(new ConeSurf(f.m_x, f.m_y, f.m_z, f.m_origin, -0.6)); });
  return kinds;
}
