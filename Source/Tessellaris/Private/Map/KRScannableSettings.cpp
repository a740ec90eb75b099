/*
 * Collects the item descriptors that a scanner starts with, from the lists of all configured
 * classes that it is an instance of.
 */
#include "Map/KRScannableSettings.h"

#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRScannableSettings )

TArray<TSubclassOf<UKRItemDescriptor>> UKRScannableSettings::GetStartingScannableObjects( const UObject* scannerObject ) const
{
	TArray<TSubclassOf<UKRItemDescriptor>> Items;
	for( const auto& [ ScannerClass, Listed ] : mStartingScannableObjects )
	{
		const UClass* const Class = ScannerClass.LoadSynchronous();
		if( !Class || !scannerObject || !scannerObject->IsA( Class ) )
		{
			continue;
		}
		for( const TSoftClassPtr<UKRItemDescriptor>& Item : Listed.ItemDescriptors )
		{
			if( !Item.IsNull() )
			{
				// The lists of a class and of its base class can both match and share items.
				Items.AddUnique( Item.LoadSynchronous() );
			}
		}
	}
	return Items;
}
