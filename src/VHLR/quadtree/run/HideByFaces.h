// Hides lines behind the faces of one holder.
#pragma once

#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/quadtree/run/LayerRules.h"

// lines: null for those of the line holder; the list is rewritten. keep: hidden pieces stay, as hidden lines.
// keepWhenFaceAsks: those that touch an outline of the face do.
void hideLinesByHolderFaces(HolderVHLR& lineHolder, HolderVHLR& faceHolder, bool perspective, bool keep,
                            bool keepWhenFaceAsks, OwnerArr<LineVHLR>* lines);
// What is left of the line goes to `out`.
void hideLineByHolderFaces(HolderVHLR& lineHolder, HolderVHLR& faceHolder, Owner<LineVHLR> line,
                           OwnerArr<LineVHLR>& out, bool perspective, bool keep, bool keepWhenFaceAsks);
// Only cuts the lines where they pass through faces. What happens behind the faces of the hiders, which have been given as
// face holders before, doesn't touch fillings.
void cutLinesAtHolderFaces(HolderVHLR& lineHolder, HolderVHLR& faceHolder, Arr<HolderVHLR*> const& hiders,
                           bool perspective);
// Tests one piece as a whole. True: it is visible, or kept, and went to `out`.
bool keepOrDropLinePiece(HolderVHLR& faceHolder, Owner<LineVHLR> line, OwnerArr<LineVHLR>& out, bool perspective,
                         bool keep, bool keepWhenFaceAsks);
