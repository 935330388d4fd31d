// Takes out edges that coincide with nearer ones, by the rules of printing.
#pragma once

#include "VHLR/printing/GStoreLineVhlr.h"
#include "VHLR/quadtree/run/HolderVHLR.h"

class GContextVhlr;

// The context may be null. scale: by which the view transform scales lengths.
void runInvisibleLinePass(Arr<HolderVHLR*> const& holders, double scale, GContextVhlr* context);

// Edges that are visible and of the model, unless marked.
int countHandOffLines(Arr<HolderVHLR*> const& holders);
// Moves them from their holders to `taken`, with a stored line for each of their segments. The slots of `taken` must stay
// where they are as long as the stored lines live.
void takeLinesForInvisiblePass(OwnerArr<GStoreLineVhlr>& stored, OwnerArr<ObjectBaseVHLR>& taken,
                               Arr<HolderVHLR*> const& holders, double scale);
void convertLineToStoredLines(OwnerArr<GStoreLineVhlr>& stored, Owner<ObjectBaseVHLR>& slot, HolderVHLR& holder,
                              double scale);
// Gives the holders what is left of their lines. A line of which nothing is left stays in its slot.
void mergeStoredPiecesBack(OwnerArr<GStoreLineVhlr>& stored);
void orientStoredPieces(OwnerArr<GStoreLineVhlr>& pieces);
