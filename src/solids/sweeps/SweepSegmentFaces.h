#pragma once

class Face;

// The end faces of the piece of a swept solid that belongs to one path curve: mitre faces or caps. The geometry owns them.
struct SweepSegmentFaces {
  Face* pStartFace = nullptr;
  Face* pEndFace = nullptr;
};
