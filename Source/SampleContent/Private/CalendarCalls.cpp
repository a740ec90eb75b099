/*
 * Opens a day of the calendar that the player is using. The caller passes only a day number: the
 * calendar comes from the player's UWindowCalls object, and the event subsystem decides whether
 * that day may be opened.
 */
#include "CalendarCalls.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "SeasonEvents.h"
#include "WindowCalls.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( CalendarCalls )
#include UE_INLINE_GENERATED_CPP_BY_NAME( SeasonEvents )

void UCalendarCalls::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent only with the object's first replication to a connection.
	DOREPLIFETIME_CONDITION( UCalendarCalls, mForceNetField_UCalendarCalls, COND_InitialOnly );
}

void UCalendarCalls::Server_OpenDay_Implementation( int32 dayNumber )
{
	const UWindowCalls* const Windows = GetOwnerPlayerController()->GetRemoteCallObjectOfClass<UWindowCalls>();
	AKRBuildableCalendar* const Calendar = Windows ? Cast<AKRBuildableCalendar>( Windows->GetActorInUse() ) : nullptr;
	const AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	// Without a calendar in use, the request is dropped silently.
	if( Calendar && Events && Events->CanOpenCalendarSlot( EEvents::EV_Christmas, dayNumber ) )
	{
		Calendar->OpenSlot( dayNumber );
	}
}
