// Cuts gaps into lines where others pass in front of them.
#pragma once

#include "VHLR/quadtree/run/HolderVHLR.h"

class VHLRProgressIndicator;

void computeHalloedLines(Arr<HolderVHLR*> const& holders, AuxDataVHLR& view, Outline const& box,
                         VHLRProgressIndicator* progress);

// What the halos leave of a line.
struct HaloSplinters {
  Arr<double> m_params;  // where the line enters or leaves a halo, in rising order
  Arr<bool> m_isInside;  // one for each piece between them
  bool m_hasPoints = false;
  bool m_isWholeInside = false;
};
// near: pairs of points, the segments near the line. w: half the width of a halo.
void computeHaloIntervals(LineVHLR const& line, Arr<double[3]> const& near, double w, HaloSplinters& record);
// Appends the pieces outside of all halos. True: the line is to be destroyed.
bool cutIntoSplinters(LineVHLR& line, HaloSplinters const& record, OwnerArr<LineVHLR>& splinters);
