/*
 * Supplies particles with vectors that follow the wind in a material parameter collection.
 * GetValue scales the wind by a random strength, and FindWind looks it up. For a particle
 * component it reads the current values of the component's world, and for other data the defaults
 * of the collection. If the wind cannot be found, the result is zero.
 */
#include "Atmosphere/KRCollectionParamUniformFloat.h"

#include "Engine/World.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Math/RandomStream.h"
#include "Particles/ParticleSystemComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCollectionParamUniformFloat )

UKRCollectionParamUniformFloat::UKRCollectionParamUniformFloat()
{
	// The wind changes, so no table can hold the values.
	bCanBeBaked = false;
	bIsDirty = true;
}

FVector UKRCollectionParamUniformFloat::GetValue( float time, UObject* data, int32 extreme, FRandomStream* randomStream ) const
{
	// One fraction serves all three axes, so only the length of the wind varies. A fraction of 0
	// gives IntensityMax and a fraction of 1 gives IntensityMin. With limits of 2 and 6, a
	// fraction of 0.25 gives 5.
	const float Fraction = randomStream ? randomStream->GetFraction() : FMath::FRand();
	return FindWind( data ) * ( ( IntensityMin - IntensityMax ) * Fraction + IntensityMax );
}

FVector UKRCollectionParamUniformFloat::FindWind( const UObject* data ) const
{
	float Speed = 0.f;
	FLinearColor Direction( 0.f, 0.f, 0.f, 0.f );
	if( !Collection )
	{
		return FVector::ZeroVector;
	}
	if( const UParticleSystemComponent* const Component = Cast<UParticleSystemComponent>( data ) )
	{
		const UWorld* const World = Component->GetWorld();
		const UMaterialParameterCollectionInstance* const Parameters = World ? World->GetParameterCollectionInstance( Collection ) : nullptr;
		if( Parameters )
		{
			Parameters->GetScalarParameterValue( WindIntensityParamName, Speed );
			Parameters->GetVectorParameterValue( WindDirectionParamName, Direction );
		}
	}
	else
	{
		const FCollectionScalarParameter* const SpeedParameter = Collection->GetScalarParameterByName( WindIntensityParamName );
		const FCollectionVectorParameter* const DirectionParameter = Collection->GetVectorParameterByName( WindDirectionParamName );
		if( SpeedParameter && DirectionParameter )
		{
			Speed = SpeedParameter->DefaultValue;
			Direction = DirectionParameter->DefaultValue;
		}
	}
	// The direction is not normalised, so its length multiplies the speed. A direction of length 2
	// at a speed of 3 gives a wind of 6.
	return FVector( Direction.R, Direction.G, Direction.B ) * Speed;
}
