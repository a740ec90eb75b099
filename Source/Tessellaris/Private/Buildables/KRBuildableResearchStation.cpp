/*
 * Keeps a research station in step with the research manager and with its significance to the
 * local player. BeginPlay subscribes to the manager and registers for significance, and EndPlay
 * undoes both. The native significance calls drop repeats by testing mIsSignificant, then go
 * through the overridable event, whose implementation sets the flag and takes or releases the
 * decorator.
 */
#include "Buildables/KRBuildableResearchStation.h"

#include "KRBlueprintFunctionLibrary.h"
#include "KRWhenReady.h"
#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableResearchStation )

void AKRBuildableResearchStation::BeginPlay()
{
	Super::BeginPlay();

	UKRWhenReady::Call( this,
		[ this ]( AKRResearchManager& research )
		{
			research.ResearchStateChangedDelegate.AddDynamic( this, &AKRBuildableResearchStation::OnResearchStateChanged );
			research.ResearchResultsClaimedDelegate.AddDynamic( this, &AKRBuildableResearchStation::OnResearchClaimed );
			// Passes on the current state once by hand, since changes made before the delegates
			// were bound would otherwise be missed.
			ResearchStateChanged( research.GetCurrentResearchState() );
		} );
	UKRBlueprintFunctionLibrary::AddGainSignificanceObjectToSignificanceManager( this, this, mSignificanceRange );
}

void AKRBuildableResearchStation::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveGainSignificanceObjectFromSignificanceManager( this, this );
	// The manager may already be gone when the world shuts down, hence the null test.
	if( AKRResearchManager* const Research = AKRResearchManager::Get( GetWorld() ) )
	{
		Research->ResearchStateChangedDelegate.RemoveAll( this );
		Research->ResearchResultsClaimedDelegate.RemoveAll( this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableResearchStation::GainedSignificance_Implementation()
{
	mIsSignificant = true;
	AcquireDecoratorForLocalPlayer();
}

void AKRBuildableResearchStation::LostSignificance_Implementation()
{
	mIsSignificant = false;
	ReleaseDecoratorForLocalPlayer();
}

void AKRBuildableResearchStation::GainedSignificance_Native()
{
	if( !mIsSignificant )
	{
		// Goes through the event so that an override runs. An override that skips the parent
		// implementation leaves mIsSignificant unset, and the next call would then not count as a
		// repeat.
		Execute_GainedSignificance( this );
	}
}

void AKRBuildableResearchStation::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		Execute_LostSignificance( this );
	}
}
