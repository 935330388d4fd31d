// Which Boolean of two bodies.
#pragma once

enum BooleanType : int { BtUnion = 0, BtDifference = 1, BtIntersect = 2 };
