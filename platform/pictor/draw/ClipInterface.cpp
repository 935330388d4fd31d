#include "pictor/draw/ClipInterface.h"

ClipInterface::~ClipInterface() = default;
