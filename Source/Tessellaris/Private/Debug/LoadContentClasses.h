#pragma once

#include "Containers/Array.h"

class UClass;
struct FAssetData;

/** Loads the class of an asset if it is the base class or derives from it; otherwise returns null, in most cases without loading anything. */
UClass* LoadContentClass( const FAssetData& asset, const UClass* baseClass );

/**
 * Loads the content classes that are the base class or derive from it, in the order of the asset registry. It loads no others, and leaves out abstract and
 * deprecated classes and those that fail to load.
 */
TArray<UClass*> LoadContentClasses( const UClass* baseClass );
