/*
 * Chooses the weather, replicates it and runs the actors that show it. On the authority a weighted
 * draw picks an index, and SetWeatherState stores it, sets its duration and calls the notify by
 * hand. Clients reach the same notify through replication, so both sides end the old reactions and
 * start the new one in the same way. BeginWeather must come before the first draw, because it
 * scales the weights to the range that the draw uses. The rain occlusion capture is set up here
 * too.
 */
#include "Atmosphere/KRSkySphere.h"

#include "Atmosphere/KRWeatherReaction.h"
#include "Components/SceneCaptureComponent2D.h"
#include "Engine/World.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "World/KRRainOcclusionActor.h"
#include "World/KRTimeSubsystem.h"

/** The sum to which the weights of the weather states are scaled. */
static constexpr float TotalWeatherProbability = 100.f;

static float SumWeatherProbabilities( const TArray<FWeatherChanceEntry>& states )
{
	float Sum = 0.f;
	for( const FWeatherChanceEntry& State : states )
	{
		Sum += State.mProbability;
	}
	return Sum;
}

void AKRSkySphere::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Pushed;
	// A push-based property is compared only after it was marked dirty, so each change of the
	// index needs the mark that SetWeatherState makes.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRSkySphere, mCurrentSelectedWeather, Pushed );
}

void AKRSkySphere::BeginWeather()
{
	// Weights of 1, 1 and 2 have the sum 4 and become 25, 25 and 50. If the sum is 0 they stay as
	// they are, which avoids a division by zero.
	if( const float Sum = SumWeatherProbabilities( mWeatherStateList ); Sum > 0.f )
	{
		for( FWeatherChanceEntry& State : mWeatherStateList )
		{
			State.mProbability = State.mProbability * TotalWeatherProbability / Sum;
		}
	}
	RepairWeatherIndices();
	mWeatherSeed.Initialize( FMath::Rand() );
	mWeatherStartTime = GetWorld()->GetTimeSeconds();

	// A client gets no notify if the server's state is the one that the map starts with.
	if( !HasAuthority() && mWeatherReactionActors.IsEmpty() )
	{
		StartWeatherReaction();
	}
}

// The default is repaired first, because the current index falls back to it. With an empty list
// both end at 0, which is still no valid index, so readers must check it.
void AKRSkySphere::RepairWeatherIndices()
{
	if( !mWeatherStateList.IsValidIndex( mDefaultWeatherEntry ) )
	{
		mDefaultWeatherEntry = 0;
	}
	if( !mWeatherStateList.IsValidIndex( mCurrentSelectedWeather ) )
	{
		mCurrentSelectedWeather = mDefaultWeatherEntry;
	}
}

// Returns a copy, or a default entry if the index does not fit the list.
FWeatherChanceEntry AKRSkySphere::GetCurrentWeatherState() const
{
	return mWeatherStateList.IsValidIndex( mCurrentSelectedWeather ) ? mWeatherStateList[ mCurrentSelectedWeather ] : FWeatherChanceEntry();
}

FWeatherChanceEntry AKRSkySphere::GetNewWeatherState()
{
	SetWeatherState( DrawNextWeatherState() );
	return GetCurrentWeatherState();
}

int32 AKRSkySphere::DrawNextWeatherState() const
{
	constexpr int32 MaxAttempts = 25;
	// With fewer than two states there is nothing to change to. The negated comparison also
	// catches a sum that is not a number.
	if( mWeatherStateList.Num() < 2 || !( SumWeatherProbabilities( mWeatherStateList ) > 0.f ) )
	{
		return mDefaultWeatherEntry;
	}

	const int32 PassedDays = mCachedTimeOfDaySubSystem ? mCachedTimeOfDaySubSystem->GetPassedDays() : 0;
	for( int32 Attempt = 0; Attempt < MaxAttempts; ++Attempt )
	{
		// A draw that falls on a state which may not follow is lost, so the other states keep their proportions.
		const float Draw = FMath::FRand() * TotalWeatherProbability;
		// The states lie side by side on the range from 0 to 100. With weights of 25, 25 and 50
		// and the first state current, a draw of 40 falls between 25 and 50 and picks index 1. A
		// draw of 10 hits the current state and leads to another attempt. After 25 lost attempts
		// the default is returned.
		float RangeStart = 0.f;
		for( int32 Index = 0; Index < mWeatherStateList.Num(); ++Index )
		{
			const FWeatherChanceEntry& State = mWeatherStateList[ Index ];
			const bool MayFollow = Index != mCurrentSelectedWeather && PassedDays >= State.mWeatherStartupDelayDays;
			if( MayFollow && Draw >= RangeStart && Draw <= RangeStart + State.mProbability )
			{
				return Index;
			}
			// The start also moves past states that may not follow, or the later ones would slide
			// into their ranges.
			RangeStart += State.mProbability;
		}
	}
	return mDefaultWeatherEntry;
}

void AKRSkySphere::SetWeatherState( int32 newTypeID )
{
	// An unchanged or invalid index leaves the timer alone too.
	if( newTypeID == mCurrentSelectedWeather || !mWeatherStateList.IsValidIndex( newTypeID ) )
	{
		return;
	}
	const int32 OldState = mCurrentSelectedWeather;
	mCurrentSelectedWeather = newTypeID;

	const FFloatInterval& Duration = mWeatherStateList[ newTypeID ].mWeatherEffectDuration;
	const float Fraction = mWeatherSeed.GetFraction();
	mWeatherStartTime = GetWorld()->GetTimeSeconds();
	// An interval from 60 to 120 with a fraction of 0.25 gives 75 seconds. A reversed interval
	// gives 0.
	mWeatherDuration = Duration.Min <= Duration.Max ? FMath::Lerp( Duration.Min, Duration.Max, Fraction ) : 0.f;

	MARK_PROPERTY_DIRTY_FROM_NAME( AKRSkySphere, mCurrentSelectedWeather, this );
	// Replication calls the notify on clients only, so the authority calls it itself, after the
	// new index is in place.
	OnRep_OnWeatherChanged( OldState );
	FlushNetDormancy();
}

void AKRSkySphere::OnRep_OnWeatherChanged( int32 oldState )
{
	if( mWeatherReactionActors.IsValidIndex( oldState ) )
	{
		for( const TWeakObjectPtr<AKRWeatherReaction>& Slot : mWeatherReactionActors )
		{
			if( AKRWeatherReaction* const Reaction = Slot.Get() )
			{
				Reaction->EndWeatherState( this );
			}
		}
	}
	StartWeatherReaction();
}

void AKRSkySphere::StartWeatherReaction()
{
	// The slots are sized here, because a client may get the weather before it begins play.
	mWeatherReactionActors.SetNum( mWeatherStateList.Num() );
	const int32 State = mCurrentSelectedWeather;
	if( !mWeatherStateList.IsValidIndex( State ) )
	{
		return;
	}
	// The slots hold weak pointers, and an ended reaction destroys itself. When its state comes
	// back later, the slot is stale and a new actor is spawned.
	if( !mWeatherReactionActors[ State ].IsValid() && mWeatherStateList[ State ].mWeatherBehaviour )
	{
		mWeatherReactionActors[ State ] = GetWorld()->SpawnActor<AKRWeatherReaction>( mWeatherStateList[ State ].mWeatherBehaviour, FTransform::Identity );
	}
	if( AKRWeatherReaction* const Reaction = mWeatherReactionActors[ State ].Get() )
	{
		Reaction->StartWeatherState( this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rain occlusion

void AKRSkySphere::BeginRainOcclusion()
{
	if( mDefaultRainOcclusionActorClass && !IsValid( mRainOcclusionActor ) )
	{
		FActorSpawnParameters Parameters;
		Parameters.bNoFail = true;
		mRainOcclusionActor = GetWorld()->SpawnActor<AKRRainOcclusionActor>( mDefaultRainOcclusionActorClass, FTransform::Identity, Parameters );
	}
	// The target and the width must be set before the first capture below, which fills the texture
	// before any weather asks for it.
	mRainOcclusionSceneCapture2DComponent->TextureTarget = mRainOcclusionRT;
	UpdateOcclusionDistance();
	mRainOcclusionSceneCapture2DComponent->CaptureScene();
}

void AKRSkySphere::UpdateOcclusionDistance()
{
	const UMaterialParameterCollection* const Collection = mRainOcclusionMaterialParameterCollection;
	if( UMaterialParameterCollectionInstance* const Parameters = Collection ? GetWorld()->GetParameterCollectionInstance( Collection ) : nullptr )
	{
		// The material gets the same distance as the capture width, so both work with one scale.
		Parameters->SetScalarParameterValue( TEXT( "RTOcclusionDistance" ), mRainCaptureDistance );
		mRainOcclusionSceneCapture2DComponent->OrthoWidth = mRainCaptureDistance;
	}
}
