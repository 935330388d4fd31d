// Pointers in dumps.
#pragma once

#include "basalt/system/AString.h"

// While the debug mode "SuppressPointersInDump" is on, dumps of different runs can be compared.
bool arePointersSuppressedInDump();
void convertPtrToStr(void const* pointer, AString* text, bool suppress);
AString getPtrTextForDump(void const* pointer);
