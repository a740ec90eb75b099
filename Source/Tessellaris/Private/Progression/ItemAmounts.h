#pragma once

#include "Inventory/ItemAmount.h"

/** Look up an item class in a list of amounts, such as a cost or what has been paid of it. */
namespace KRItemAmounts
{
	/** Returns the first entry for the item class, or null. Invalid classes are all equal. */
	template<class AmountsType> auto* Find( AmountsType& amounts, TSubclassOf<UKRItemDescriptor> itemClass )
	{
		return amounts.FindByPredicate( [ itemClass ]( const FItemAmount& entry ) { return entry.ItemClass.Get() == itemClass.Get(); } );
	}

	/** Returns the first entry for the item class, appending one with the amount 0 if there is none. */
	inline FItemAmount& FindOrAdd( TArray<FItemAmount>& amounts, TSubclassOf<UKRItemDescriptor> itemClass )
	{
		FItemAmount* const Found = Find( amounts, itemClass );
		return Found ? *Found : amounts.Emplace_GetRef( itemClass, 0 );
	}

	inline int32 GetAmount( const TArray<FItemAmount>& amounts, TSubclassOf<UKRItemDescriptor> itemClass )
	{
		const FItemAmount* const Found = Find( amounts, itemClass );
		return Found ? Found->Amount : 0;
	}
}
