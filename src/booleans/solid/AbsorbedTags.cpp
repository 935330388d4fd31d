#include "booleans/solid/AbsorbedTags.h"

A_CLASS(AbsorbedTags, ADDTable{4, 1, {A_FIELD(AbsorbedTags, m_absorbedTags)}})
