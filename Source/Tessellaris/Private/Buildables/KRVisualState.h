#pragma once

#include "Factory/KRFactoryCustomization.h"

/** The custom data float that tells the material of a railroad signal or switch lever what to show. */
namespace KRVisualState
{
	inline constexpr int32 DataIndex = 12;

	/** Adds the state to a copy of the building's customization, just before that is applied to the meshes. So painting the building keeps it. */
	inline FFactoryCustomizationData AddTo( FFactoryCustomizationData customization, int16 state )
	{
		constexpr int32 ExtraIndex = DataIndex - KRCustomDataIndex::NumFixed;
		customization.ExtraData.SetNumZeroed( FMath::Max( customization.ExtraData.Num(), ExtraIndex + 1 ) );
		customization.ExtraData[ ExtraIndex ] = state;
		customization.Data.SetNumZeroed( FMath::Max( customization.Data.Num(), DataIndex + 1 ) );
		customization.Data[ DataIndex ] = state;
		return customization;
	}
}
