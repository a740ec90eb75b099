/*
 * Answers questions about message assets: which of them take part, how far they are shared and
 * whether their conditions hold. The three condition checks put the same list of conditions to a
 * different test each, for the world, for one player or for the local machine. They agree on the
 * edge cases: a missing argument logs a warning and fails, and an empty entry in the list counts
 * as met.
 */
#include "Narrative/KRMessage.h"

#include "AkAudioEvent.h"
#include "Algo/AllOf.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "LoadAssets.h"
#include "Materials/MaterialInterface.h"
#include "Narrative/KRMessageSender.h"
#include "Narrative/KRNarrativeSettings.h"
#include "Progression/KRAvailabilityDependency.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRUnlock.h"
#include "UI/KRPresentationSlideWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMessage )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMessageSender )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNarrativeSettings )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPresentationSlideWidget )

TArray<UKRMessage*> UKRMessage::GetAllMessageAssets()
{
	return LoadAssetsOfClass<UKRMessage>().FilterByPredicate( []( const UKRMessage* message ) { return !message->mIsLegacyMessage; } );
}

bool UKRMessage::DoesMessageContainPresentation() const
{
	return mSubtitles.ContainsByPredicate( []( const FMessageSubtitle& subtitle ) { return subtitle.PresentationSlideWidget.Get() != nullptr; } );
}

float UKRMessage::GetSharingDistance() const
{
	// Zero stands for "no override", so a message cannot use the override to ask for a distance of
	// zero.
	return FMath::IsNearlyZero( mMessageSharingDistanceOverride ) ? GetDefault<UKRNarrativeSettings>()->mDefaultMessageSharingDistance
																  : mMessageSharingDistanceOverride;
}

bool UKRMessage::AreConditionsMet( UWorld* world ) const
{
	UE_CLOG( !world, LogNarrative, Warning, TEXT( "%s(%s): called with an invalid world for" ), TEXT( "AreConditionsMet" ), *GetName() );
	const auto IsMet = [ world ]( const UKRAvailabilityDependency* condition ) { return !condition || condition->AreDependenciesMet( world ); };
	// AllOf is true for an empty list, so a message without conditions passes. The world is tested
	// first, which keeps a null world from reaching a condition.
	return world && Algo::AllOf( mConditions, IsMet );
}

bool UKRMessage::ArePlayerSpecificConditionssMet( const AKRPlayerState* playerState ) const
{
	UE_CLOG(
		!playerState, LogNarrative, Warning, TEXT( "%s(%s): called with an invalid player state for" ), TEXT( "ArePlayerSpecificConditionssMet" ), *GetName() );
	const auto IsMet = [ = ]( const UKRAvailabilityDependency* condition ) { return !condition || condition->ArePlayerSpecificDependenciesMet( playerState ); };
	return playerState && Algo::AllOf( mConditions, IsMet );
}

bool UKRMessage::AreLocalConditionsMet( UWorld* world ) const
{
	UE_CLOG( !world, LogNarrative, Warning, TEXT( "%s(%s): called with an invalid world for" ), TEXT( "AreLocalConditionsMet" ), *GetName() );
	const auto IsMet = [ world ]( const UKRAvailabilityDependency* condition ) { return !condition || condition->AreLocalDependenciesMet( world ); };
	return world && Algo::AllOf( mConditions, IsMet );
}

UKRMessageSender* UKRMessageSender::GetSenderDefaultObject( TSubclassOf<UKRMessageSender> inClass )
{
	UE_CLOG( !inClass, LogGame, Log, TEXT( "no class provided in UKRMessageSender::GetSenderDefaultObject" ) );
	// This is the one default object of the class, shared by whoever asks for it, so a change made
	// through the pointer would show everywhere.
	return inClass ? inClass.GetDefaultObject() : nullptr;
}
