#include "World/KREventSubsystem.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Character/KRCharacterPlayer.h"
#include "KRGameState.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Progression/KRUnlock.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KREventSubsystem)

AKREventSubsystem* AKREventSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mEventSubsystem ); }

AKREventSubsystem* AKREventSubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mEventSubsystem ); }

bool AKREventSubsystem::GetOverridenEventDateTime( EEvents event, FDateTime& out_dateTime )
{
	FString Day;
	if( event != EEvents::EV_Christmas || !FParse::Value( FCommandLine::Get(), TEXT( "Christmas=" ), Day ) )
	{
		return false;
	}
	const FDateTime Now = FDateTime::Now();
	out_dateTime = FDateTime( 2020, 12, FMath::Clamp( FCString::Atoi( *Day ), 1, 31 ), Now.GetHour(), Now.GetMinute(), Now.GetSecond(), Now.GetMillisecond() );
	return true;
}

bool AKREventSubsystem::IsInSeason( const UObject* worldContext, const TArray<EEvents>& relevantEvents )
{
	const AKREventSubsystem* const Events = relevantEvents.IsEmpty() ? nullptr : Get( worldContext );
	const auto IsRelevant = [ & ]( EEvents event ) { return relevantEvents.Contains( event ); };
	return relevantEvents.IsEmpty() || ( Events && Events->GetCurrentEvents().ContainsByPredicate( IsRelevant ) );
}

TSubclassOf<AKRBuildableCalendar> AKREventSubsystem::GetCalendarClassForCurrentEvent() const
{
	const EEvents* const Event = mCurrentEvents.FindByPredicate( [ this ]( EEvents event ) { return mBuildableCalendarClass.Contains( event ); } );
	return Event ? mBuildableCalendarClass.FindRef( *Event ) : nullptr;
}

TSubclassOf<AKRBuildable> AKREventSubsystem::GetHubMiniGameClassForCurrentEvent() const
{
	const EEvents* const Event = mCurrentEvents.FindByPredicate( [ this ]( EEvents event ) { return mHubMiniGameClass.Contains( event ); } );
	return mHubMiniGameClass.FindRef( Event ? *Event : EEvents::EV_None );
}
