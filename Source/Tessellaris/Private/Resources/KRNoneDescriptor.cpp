/*
 * An item that stands for no item in the smart splitter's choices, with its texts taken from a
 * string table by key.
 */
#include "Resources/KRNoneDescriptor.h"

#include "Internationalization/StringTableRegistry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNoneDescriptor )

UKRNoneDescriptor::UKRNoneDescriptor()
{
	mDisplayName = LOCTABLE( "Buildables_UI", "Splitters/Smart/AddItem/None" );
	mDescription = LOCTABLE( "Buildables_UI", "Splitters/Smart/AddItem/None/Description" );
}
