/*
 * Reads and writes the name of a train station through its identifier; without one, reading gives
 * an empty text and writing does nothing.
 */
#include "StationEvents.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Railroad/KRTrainStationIdentifier.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( StationEvents )

FText UStationEvents::GetName( AKRBuildableRailroadStation* station )
{
	const AKRTrainStationIdentifier* const Identifier = station->GetStationIdentifier();
	return Identifier ? Identifier->GetStationName() : FText::GetEmpty();
}

void UStationEvents::SetName( AKRBuildableRailroadStation* station, const FText& newText )
{
	if( AKRTrainStationIdentifier* const Identifier = station->GetStationIdentifier() )
	{
		Identifier->SetStationName( newText );
	}
}
