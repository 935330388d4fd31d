// Some faces of a solid or shell replaced by pieces of other faces, such as the top of a wall by the underside of a roof.
#pragma once

#include <cstdint>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Which way the sides run through the target faces, where the geometry leaves that open.
enum SewShellDirFlag : int32_t {
  SSD_NONE = 0,            // such a case fails with ERR_AMBIGUOUS
  SSD_AGAINST_NORMAL = 1,  // against the normal of the target face
  SSD_ALONG_NORMAL = 2,
};

// The faces beside those to replace are extended or trimmed until they meet the target faces, whose pieces in between are
// added on copies of their surfaces. The target faces stay as they are. The body needs a generator. Only where sewing fails
// otherwise, the pieces of one edge of the faces to replace are merged first.
//
// ERR_NO_TARGET: the target faces don't reach all around. ERR_SIDE_FACE: a face beside can't be made valid; pNewFaces,
// which may be null, lists the new faces even so. After a failure of the sewing itself, the geometry stays half changed.
Err SewShell(Geometry* pGeom, Arr<Face const*> const* pTargetFaces, crs::Set<Face*> const* pFacesToReplace,
             SewShellDirFlag dirFlag, Arr<Face*>* pNewFaces, bool allowFixingInvalidSideFaces,
             bool splitDisjointTopFaces);
