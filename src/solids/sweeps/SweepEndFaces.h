// The last touches to the faces at both ends of a sweep path.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;
class Face;
class GCurve;
class Geometry;
struct SweepSegmentFaces;
class Transport;

// Pushes the start face of a closed sweep a small distance into the solid, so that it doesn't touch the end face that failed to
// match it.
Err addGapForMismatchedClosedSweep(GCurve const* firstCurve, Face* startFace, GCurve const* lastCurve, Face* endFace,
                                   Geometry* geometry);

// Gives both caps of an open sweep planes with the axes of the frame that travels along the path, so that their parameters
// follow the profile. The frame stands at the attachment point.
Err reparametrizeEndFaces(CurveLoop const& path, int pathAttachmentCrvIdx, double pathAttachmentPar,
                          Frame const* attachmentFrame, OwnerArr<Transport> const* transports,
                          SweepSegmentFaces const& endFaces);
