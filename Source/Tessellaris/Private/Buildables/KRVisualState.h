#pragma once

#include "Factory/KRFactoryCustomization.h"

/** The custom data float that tells the material of a railroad signal or switch lever what to show. */
namespace KRVisualState
{
	inline constexpr int32 DataIndex = 12;

	/** Adds the state to a copy of the building's customization record, just before that is applied to the meshes. So painting the building keeps it. */
	inline FFactoryCustomizationData AddTo( FFactoryCustomizationData record, int16 state )
	{
		constexpr int32 ExtraIndex = DataIndex - KRCustomDataIndex::NumFixed;
		record.ExtraData.SetNumZeroed( FMath::Max( record.ExtraData.Num(), ExtraIndex + 1 ) );
		record.ExtraData[ ExtraIndex ] = state;
		record.Data.SetNumZeroed( FMath::Max( record.Data.Num(), DataIndex + 1 ) );
		record.Data[ DataIndex ] = state;
		return record;
	}
}
