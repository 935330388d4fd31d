// Faces of a solid or shell exchanged for ready-made ones.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "geomops/shells/EdgeOnFace.h"

// The map says where each edge on the border of the faces to replace attaches: by the edge's tag, one or several edges in a
// row, each with its face, among the new faces. The content of pNewFacesGeom moves into pGeom, and the faces around are
// extended or trimmed to the new ones.
//
// ERR_BAD_ARGUMENTS: nothing has changed. ERR_TOPOLOGY: it failed on the way, and pGeom stays half changed.
Err replaceFaces(Geometry* pGeom, crs::Set<Face*> const* pFacesToReplace, Geometry* pNewFacesGeom,
                 crs::Map<int, Arr<EdgeOnFace>>& attachmentMap);
// Several replacements in a row. The first that fails ends them with ERR_FAILURE; those before it stay.
Err replaceFaces(Geometry* pGeom, Arr<crs::Set<Face*>> const& faceSets, Arr<Geometry*>& newFacesGeoms,
                 Arr<crs::Map<int, Arr<EdgeOnFace>>>& attachmentMaps);
