#include <headerGl2>
#define varying out
#define ATTRIBUTE(slot) layout(location = slot) in
