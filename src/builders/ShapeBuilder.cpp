#include "builders/ShapeBuilder.h"

A_CLASS_NO_FACTORY(ShapeBuilder)
