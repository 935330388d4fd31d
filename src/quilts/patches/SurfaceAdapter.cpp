#include "quilts/patches/SurfaceAdapter.h"

A_CLASS(SurfaceAdapter, ADDTable{8, 0, {}})

SurfaceAdapter::~SurfaceAdapter() = default;
