// Solids that a planar profile sweeps along a path: mouldings, ducts, rails.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"
#include "pictor/curves/Tolerances.h"

class CreateSweptSolidOptions;
class CurveLoop;
class Geometry;
class Surface;
class Transport;

// Adds the solid that closed loops sweep along an open or closed path, mitred at its corners.
//
// The loops lie in the plane across the path at the attachment point, a raw parameter on one of its curves, outer ones
// counter-clockwise seen along the path; otherwise the solid is inside out. pTransportersLoc: null, or one transport for
// each path curve, which stay the caller's. The mitre surfaces, which may be null, cut the ends of an open path. keepEndCapIds:
// the keys of both caps hold the tags of their path curves. Styles of -1 stay unset. pFailedCurveId, which may be null,
// receives the tag of the path curve where the sweep failed, else -1.
//
// ERR_SINGULAR: the solid would cut itself. ERR_REFUSED: a transport doesn't take its curve. ERR_CLOSED_SWEEP: the profile
// comes back turned. After a failure the faces made so far stay.
Err createSweptSolid(Geometry* geom, CurveLoop const& path, OwnerArr<Transport>* pTransportersLoc,
                     int pathAttachmentCrvIdx, double pathAttachmentPar, OwnerArr<CurveLoop> const& profileLoops,
                     Surface* pStartMiterSurf, Surface* pEndMiterSurf, bool mergeCoincidentFaces, bool keepEndCapIds,
                     ElementId gStyleId, ElementId materialId, CreateSweptSolidOptions const* options,
                     int* pFailedCurveId);

// A copy of the path whose curves are trimmed to meet. After a failure *pFixedPath is empty.
Err fixGapsInSweepPath(CurveLoop const& path, TessEpsCntrl const& tol, Owner<CurveLoop>* pFixedPath);
