// A node of a bicubic spline surface.
#pragma once

#include "basalt/Objects.h"

class Trf;

struct SplineSrfNode {
  A_RUNTIME_PLAIN(SplineSrfNode)

  SplineSrfNode() = default;
  // A null argument leaves its field zero.
  SplineSrfNode(double const* point, double const (*tangents)[3], double const* mixedDer);

  void transform(Trf const& trf);

  double m_iPoint[3] = {0, 0, 0};
  double m_iTangent[2][3] = {{0, 0, 0}, {0, 0, 0}};  // by u, by v
  double m_iMixedDer[3] = {0, 0, 0};                 // by u and v
};
