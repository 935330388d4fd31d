// Quilts laid out by hand.
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <vector>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/SurfaceQuilt.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

struct SampleQuilt {
  // Set, with a seed patch in every cell. The base range is given as columns and rows, first and last.
  static Owner<SurfaceQuilt> make(Surface const& seed, std::initializer_list<double> dividersU,
                                  std::initializer_list<double> dividersV, int const (&base)[2][2]) {
    Owner<SurfaceQuilt> quilt(new SurfaceQuilt(&seed));
    for (double const u : dividersU) quilt->m_dividersU.append(u);
    for (double const v : dividersV) quilt->m_dividersV.append(v);
    for (int i = quilt->getNumPatches(0) * quilt->getNumPatches(1); i > 0; --i) {
      quilt->m_patches.append(new QuiltPatch);
      quilt->m_patches[quilt->m_patches.size() - 1]->setAsSeed();
    }
    for (int axis = 0; axis < 2; ++axis) {
      quilt->m_basePatchUv0[axis] = base[axis][0];
      quilt->m_basePatchUv1[axis] = base[axis][1];
    }
    quilt->m_isSet = true;
    return quilt;
  }

  // Four columns and three rows over the x-y plane. The two patches in the middle are the base.
  static Owner<SurfaceQuilt> makeFlat() { return make(Plane(), {-1, 0, 1, 2, 3}, {-1, 0, 1, 2}, {{1, 2}, {1, 1}}); }

  // The unit square of the x-y plane, made into a quilt with the dividers -1, 0, 1, 2 and -1, 0, 0.5, 1, 2. Points are (u, v, 0).
  static Owner<SurfaceQuilt> quiltUnitSquare() {
    GLine const front(XYZ(), XYZ(1, 0, 0)), back(XYZ(0, 1, 0), XYZ(1, 1, 0));
    RuledSurf seed(&front, &back);
    seed.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
    Owner<SurfaceQuilt> quilt(new SurfaceQuilt(&seed));
    EXPECT_EQ(quilt->quiltForEnvelope(Envelope(UV(-1, -1), UV(2, 2)), 0.5, 0.5, /*olderAlgorithms=*/true, nullptr,
                                      false, false),
              ERR_SUCCESS);
    return quilt;
  }

  static QuiltPatch& getPatch(SurfaceQuilt& quilt, int iu, int iv) {
    return *quilt.m_patches[iv * quilt.getNumPatches(0) + iu];
  }
  static OwnerArr<QuiltPatch>& getPatches(SurfaceQuilt& quilt) { return quilt.m_patches; }
  static Arr<double>& getDividers(SurfaceQuilt& quilt, int axis) {
    return axis == 0 ? quilt.m_dividersU : quilt.m_dividersV;
  }
  static void setBase(SurfaceQuilt& quilt, int axis, int first, int last) {
    quilt.m_basePatchUv0[axis] = first;
    quilt.m_basePatchUv1[axis] = last;
  }
  static void unset(SurfaceQuilt& quilt) { quilt.m_isSet = false; }
};

inline void expectDividers(SurfaceQuilt const& quilt, int axis, std::vector<double> const& expected,
                           double tol = 1e-6) {
  Arr<double> const& dividers = quilt.getDividers(axis);
  ASSERT_EQ(dividers.size(), static_cast<int>(expected.size())) << "axis " << axis;
  for (int i = 0; i < dividers.size(); ++i) EXPECT_NEAR(dividers[i], expected[i], tol) << axis << ": " << i;
}
