/*
 * Puts trains on tracks from a drawing, one letter for each vehicle, and draws them back from
 * their consist. Vehicles are placed from first to last, each coupled to the one before it while
 * its spawning is still unfinished.
 */
#include "Trains.h"

#include "Buildings.h"
#include "PowerGrid.h"

AKRRailroadVehicle* PlaceRailroadVehicle(const FRailroadTrackPosition& Position, const TCHAR* Package, AKRRailroadVehicle* Parent)
{
	FVector Location, Direction;
	Position.GetWorldLocationAndDirection(Location, Direction);
	const FTransform Transform(Direction.Rotation(), Location);
	UWorld* const World = Position.GetTrack()->GetWorld();
	auto* const Vehicle = World->SpawnActorDeferred<AKRRailroadVehicle>(LoadContentClass(Package), Transform);
	Vehicle->SetTrackPosition(Position);
	if (Parent)
	{
		AKRRailroadSubsystem::Get(World)->CoupleTrains(Parent, Vehicle);
	}
	Vehicle->FinishSpawning(Transform);
	return Vehicle;
}

AKRTrain* PlaceTrain(const FRailroadTrackPosition& Position, const FString& Drawing)
{
	// The drawing needs at least one letter, as the train is taken from the last vehicle. Any
	// letter but D or d gives a wagon.
	AKRRailroadVehicle* Last = nullptr;
	FRailroadTrackPosition Place = Position;
	for (const TCHAR Letter : Drawing)
	{
		const bool bEngine = FChar::ToUpper(Letter) == 'D';
		const TCHAR* const Package = bEngine ? TEXT("Railroad/Vehicle_Drover") : TEXT("Railroad/Vehicle_Hopper");
		if (Last)
		{
			// The centres of neighbours lie half of both lengths apart. With lengths of 1600 and
			// 1200, the next centre is 1400 further back. The length comes from the class
			// defaults, because the vehicle does not exist yet.
			const float Length = LoadContentClass(Package)->GetDefaultObject<AKRRailroadVehicle>()->GetLength();
			float Moved = 0.f;
			verify(AKRRailroadSubsystem::MoveTrackPosition(Place, -0.5f * (Last->GetLength() + Length), Moved, 0.f));
		}
		// Only the copy is turned round, so Place keeps leading backwards along the train after a
		// lowercase letter.
		FRailroadTrackPosition Facing = Place;
		Facing.Forward *= FChar::IsUpper(Letter) ? 1.f : -1.f;
		Last = PlaceRailroadVehicle(Facing, Package, Last);
	}
	return Last->GetTrain();
}

FString DrawTrain(const AKRTrain* Train)
{
	FString Drawing;
	for (const AKRRailroadVehicle* const Vehicle : Train->GetConsist().Vehicles)
	{
		const TCHAR Letter = Vehicle->IsA<AKRLocomotive>() ? 'D' : 'H';
		Drawing.AppendChar(Vehicle->IsOrientationReversed() ? FChar::ToLower(Letter) : Letter);
	}
	return Drawing;
}

AKRBuildablePowerPole* PowerTracks(AKRBuildableRailroadTrack* Track)
{
	AKRBuildablePowerPole* const Source = SpawnPowerSource(Track->GetWorld(), Track->GetActorLocation() + FVector(0, 2000, 0), 1000.f);
	GetSocket(Source)->AddHiddenConnection(Track->GetThirdRail());
	return Source;
}
