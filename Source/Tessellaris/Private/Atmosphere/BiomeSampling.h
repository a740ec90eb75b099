#pragma once

#include "Atmosphere/KRBiome.h"
#include "BiomeProperties.h"

inline void EvaluateBiomeCurve( const FRuntimeFloatCurve& curve, float time, float& out_value ) { out_value = curve.GetRichCurveConst()->Eval( time ); }

inline void EvaluateBiomeCurve( const FRuntimeCurveLinearColor& curve, float time, FLinearColor& out_value ) { out_value = curve.GetLinearColorValue( time ); }

inline void EvaluateBiomeCurve( const FRuntimeCurveLinearColor& curve, float time, FVector4& out_value )
{
	const FLinearColor Color = curve.GetLinearColorValue( time );
	out_value = FVector4( Color.R, Color.G, Color.B, Color.A );
}

/** Samples one property at an hour. Returns false, and gives no value, if no biome of the chain supplies it. */
template<class CurveType, class ValueType>
bool SampleBiomeProperty( const UKRBiome& biome, bool UKRBiome::* overrideFlag, CurveType UKRBiome::* curve, float time, ValueType& out_value )
{
	const UKRBiome* const Supplier = biome.FindSupplier( overrideFlag );
	if( Supplier )
	{
		EvaluateBiomeCurve( Supplier->*curve, time, out_value );
	}
	return Supplier != nullptr;
}

/** For the lists of BiomeProperties.h. It expects the variables biome (a pointer), time and out_settings. */
#define KR_SAMPLE_BIOME_PROPERTY( Name ) \
	if( SampleBiomeProperty( *biome, &UKRBiome::Override##Name, &UKRBiome::Name##2, time, out_settings.Name ) ) \
	{ \
		out_settings.bOverride_##Name = true; \
	}
