/*
 * Sets the name and description from string table keys, so the texts follow the table's entries
 * and their translations.
 */
#include "Resources/KRAnyUndefinedDescriptor.h"

#include "Internationalization/StringTableRegistry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnyUndefinedDescriptor )

UKRAnyUndefinedDescriptor::UKRAnyUndefinedDescriptor()
{
	mDisplayName = LOCTABLE( "Buildables_UI", "Splitters/Smart/AddItem/AnyUndefined" );
	mDescription = LOCTABLE( "Buildables_UI", "Splitters/Smart/AddItem/AnyUndefined/Description" );
}
