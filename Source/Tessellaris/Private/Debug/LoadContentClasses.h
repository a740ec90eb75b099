#pragma once

#include "Containers/Array.h"

class UClass;

/**
 * Loads the content classes that are the base class or derive from it, in the order of the asset registry. It loads no others, and leaves out abstract and
 * deprecated classes and those that fail to load.
 */
TArray<UClass*> LoadContentClasses( const UClass* baseClass );
