// Faces of one geometry cut where the faces of another pass through them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Cuts the faces with the whole surfaces of the splitter's faces, one after the other, and undoes the cuts that don't lie on
// a splitter face. ERR_NOT_APPLICABLE: no face was split. After a failure faces may be in pieces.
//   pFacesToSplit: null for all active faces; else some of these
//   copyTagOnEdgeSplit: the pieces of boundary edges keep the tag
//   mergeBySide: at most two faces come from one, that behind the splitter's normals and that before them. The face itself
//     is the one behind and the map, which may be null, leads from it to the other.
//   splitSelfTouchingLoops: outer loops are split where they touch themselves
//   pFacesInFront: receives the faces that are, on the contrary, the part before an ambiguous splitter; the map then holds
//     the part behind
//   splitterIsClosed: its faces end inside no face to split, as those of a solid, which needn't be told. A face that isn't
//     parted along all cuts then stays whole, with ERR_FAILURE.
Err splitFacesWithGeom(Geometry* pGeomToSplit, Geometry const* pGeomSplitter, crs::Set<Face*> const* pFacesToSplit,
                       crs::Map<Face*, Face*>* pNewFaceMap, bool copyTagOnEdgeSplit, bool mergeBySide,
                       bool splitSelfTouchingLoops, crs::Set<Face*>* pFacesInFront = nullptr,
                       bool splitterIsClosed = false);
