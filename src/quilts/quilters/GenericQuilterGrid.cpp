/*
 * Lays out the grid of a quilt around the seed's area and fills the cells that need no new
 * surface. The dividers of both axes come first, as they give the number of patches and the base
 * range; makePatches then creates the cells, and only after that can single ones be looked up and
 * filled.
 */
#include "basalt/Vectors.h"
#include "quilts/quilters/GenericQuilter.h"
#include "quilts/quilters/ShiftedBoundingCurve.h"

// From the outer bound to the other one, with the seed area in the middle, cut by the belt, and the apexes on both sides of it.
void GenericQuilter::layOutDividers(int axis) {
  Side const(&along)[2] = m_sides[axis];
  Side const(&beyond)[2] = m_sides[1 - axis];
  for (int end = 0; end < 2; ++end)
    m_extensions[axis][end] = m_excess[axis][end] == 0 ? 0 : beyond[end].state == APEX_INSIDE ? 2 : 1;
  // The belt makes a cut only if it isn't on a bound and at least one of the two sides along this
  // axis needs separate halves.
  bool const isSplit = m_beltSides[axis] < 0 && !(along[0].state == SINGULAR && along[1].state == SINGULAR) &&
                       !(along[0].continuesSeed && along[1].continuesSeed);

  Arr<double>& dividers = axis == 0 ? m_quilt.m_dividersU : m_quilt.m_dividersV;
  dividers.clear();
  if (m_extensions[axis][0] > 0) dividers.append(m_outer[axis][0]);
  if (m_extensions[axis][0] > 1) dividers.append(beyond[0].singularity.getConstQuiltParam());
  dividers.append(m_area[0][axis]);
  if (isSplit) dividers.append(m_belts[axis]);
  dividers.append(m_area[1][axis]);
  if (m_extensions[axis][1] > 1) dividers.append(beyond[1].singularity.getConstQuiltParam());
  if (m_extensions[axis][1] > 0) dividers.append(m_outer[axis][1]);
  // Every extension puts one cell before the seed's. With dividers 0, 2, 3, 5, 7, 9, where 2 is an
  // apex, 3 to 7 the area and 5 the belt, the base range is 2 to 3.
  m_quilt.m_basePatchUv0[axis] = m_extensions[axis][0];
  m_quilt.m_basePatchUv1[axis] = m_extensions[axis][0] + (isSplit ? 1 : 0);
}

QuiltPatch& GenericQuilter::getPatch(int iu, int iv) const {
  // The patches are stored row by row, with u running fastest.
  return *m_quilt.m_patches[iv * m_quilt.getNumPatches(0) + iu];
}

// Seed patches over the area; the others are still undefined.
void GenericQuilter::makePatches() {
  m_quilt.m_patches.clear();
  for (int i = m_quilt.getNumPatches(0) * m_quilt.getNumPatches(1); i > 0; --i)
    m_quilt.m_patches.append(new QuiltPatch);
  for (int iu = m_quilt.getBaseRange(0, 0); iu <= m_quilt.getBaseRange(0, 1); ++iu) {
    for (int iv = m_quilt.getBaseRange(1, 0); iv <= m_quilt.getBaseRange(1, 1); ++iv) {
      QuiltPatch& patch = getPatch(iu, iv);
      patch.setAsSeed();
      for (int s = 0; s < 2; ++s) {
        // Only the cells that touch a singular side get its singularity. Without a split the base
        // range is a single index, and one cell may get those of both ends.
        if (m_sides[1][s].state == SINGULAR && iu == m_quilt.getBaseRange(0, s))
          patch.addSingularity(m_sides[1][s].singularity);
        if (m_sides[0][s].state == SINGULAR && iv == m_quilt.getBaseRange(1, s))
          patch.addSingularity(m_sides[0][s].singularity);
      }
    }
  }
}

// All that lies beyond a singular side or an apex is that point; the belt goes on as a line.
void GenericQuilter::makePatchBeyondPoint(int c, int s) {
  int const across = 1 - c;
  Side const& side = m_sides[c][s];
  if (m_extensions[across][s] == 0 || (side.state != SINGULAR && side.state != APEX_INSIDE)) return;
  int idxs[2];
  idxs[c] = m_quilt.getBaseRange(c, 0);
  // The outermost cell: directly next to a singular side, but behind the apex's own cell if the
  // apex lies inside.
  idxs[across] = s == 0 ? 0 : m_quilt.getNumPatches(across) - 1;
  QuiltPatch& patch = getPatch(idxs[0], idxs[1]);
  patch.setAsPointWithBeltOnly(side.singularity.getSingulPoint(), side.beltDir, side.singularity.getUvEvaluPntId(),
                               across, m_belts[c], side.singularity.getConstQuiltParam(), m_outer[across][s]);
  if (m_debugGraphics && patch.getBeltCurve()) {
    XYZ end;
    patch.getBeltCurve()->getEnd(1, end);
    m_debugGraphics->append(patch.getBeltCurve()->copy());
    appendDebugPoint(*m_debugGraphics, end);
  }
  // A split axis has two cells here, and both show the same point and belt.
  if (!isSplit(c)) return;
  ++idxs[c];
  getPatch(idxs[0], idxs[1]).setAs(patch);
}
