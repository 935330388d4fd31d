// Patches of a quilt below and above a ruled surface whose v runs from 0 to 1.
#pragma once

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"
#include "quilts/quilters/ParamMap.h"

// For profiles that meet at an end. They are cut at `mid` into halves, each of which opens like a fan about its far end: the
// wings lie between the half and a copy that ends on the ruling at `mid`, prolonged to the outer v. Only the halves asked for
// are built, as wings[half][0] below and wings[half][1] above. Without a map the u of each half is its own. Debug graphics may be
// null.
Err createVerticalWingsForRuledSurfsWithRuledSurfWithCoincidingWings(GCurve const* const (&profiles)[2],
                                                                     bool const (&halves)[2], double mid,
                                                                     double const (&outerV)[2], ParamMap const* mapU,
                                                                     Owner<QuiltPatch> (&wings)[2][2],
                                                                     OwnerArr<GNode>* debugGraphics);

// For profiles that are lines apart from each other: prolongs the rulings at their ends to the outer v.
Err createVertWingsForRuledSurfsWithStraightRules(GCurve const* const (&profiles)[2], double const (&outerV)[2],
                                                  ParamMap const& mapU, Owner<QuiltPatch> (&wings)[2],
                                                  OwnerArr<GNode>* debugGraphics);
