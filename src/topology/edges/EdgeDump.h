// Pointers in dumps.
#pragma once

class AString;

// While the debug mode "SuppressPointersInDump" is on, dumps of different runs can be compared.
bool arePointersSuppressedInDump();
void convertPtrToStr(void const* pointer, AString* text, bool suppress);
