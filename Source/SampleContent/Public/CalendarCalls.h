#pragma once

#include "KRRemoteCallObject.h"
#include "CalendarCalls.generated.h"

/** The request that the window of a calendar sends to the server. It acts for the owning player's living character, on the calendar that he has open. */
UCLASS()
class SAMPLECONTENT_API UCalendarCalls : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Opens a day, counted from 1. A day that has not come yet stays closed. */
	UFUNCTION( Server, Reliable )
	void Server_OpenDay( int32 dayNumber );

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UCalendarCalls = false;
};
