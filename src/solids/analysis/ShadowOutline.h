// The way around a shadow, found among the edges that make it up.
#pragma once

#include "solids/analysis/ShadowEdges.h"

class TessEpsCntrl;

// The edges don't cross: they meet at their ends only. Several may cover the same stretch; then the first of them, in the
// order given, stands for the others, which go to *coincident under its name.
//
// The outline receives the edges in the order of the shadow face's outer loop, each flipped as it runs there. Edges that don't
// hang together with it lie inside or make another shadow: otherPieces receives at least one of each piece.
Err findShadowOutline(Arr<Edge*> const& edges, ShadowEnvelopes const& envelopes, Face* shadowFace,
                      TessEpsCntrl const& tols, crs::Map<Edge const*, Arr<Edge const*>>* coincident,
                      Arr<Edge*>* outline, Arr<Edge const*>* otherPieces);
