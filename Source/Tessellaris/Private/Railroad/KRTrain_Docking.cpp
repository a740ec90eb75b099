#include "Railroad/KRTrain.h"

#include "Engine/World.h"
#include "Railroad/KRRailroadTimeTable.h"

bool AKRTrain::HasTimeTable() const
{
	// TODO(Railroad): a time table counts only with a stop.
	return false;
}

AKRRailroadTimeTable* AKRTrain::NewTimeTable()
{
	if( !TimeTable && HasAuthority() )
	{
		TimeTable = GetWorld()->SpawnActor<AKRRailroadTimeTable>();
	}
	return TimeTable;
}

void AKRTrain::Dock()
{
	// TODO(Railroad): dock at the station ahead.
}

void AKRTrain::CancelDockingSequence()
{
	// TODO(Railroad): ask the station to let the train go.
}

bool AKRTrain::IsDockingCancelRequested() const
{
	// TODO(Railroad): ask the station.
	return false;
}
