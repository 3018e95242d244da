#include <precisionGl1>
#define ATTRIBUTE(slot) attribute
