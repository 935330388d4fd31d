#include "topology/faces/Face.h"

#include "surfaces/Surface.h"

A_CLASS(Face, ADDTable{8, 6, {A_FIELD(Face, m_pSurf)}})

Face::Face() = default;
Face::~Face() = default;
