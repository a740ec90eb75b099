/*
 * An item that stands for the overflow choice of a smart splitter, with its texts taken from a
 * string table by key.
 */
#include "Resources/KROverflowDescriptor.h"

#include "Internationalization/StringTableRegistry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KROverflowDescriptor )

UKROverflowDescriptor::UKROverflowDescriptor()
{
	mDisplayName = LOCTABLE( "Buildables_UI", "Splitters/Smart/AddItem/Overflow" );
	mDescription = LOCTABLE( "Buildables_UI", "Splitters/Smart/AddItem/Overflow/Description" );
}
