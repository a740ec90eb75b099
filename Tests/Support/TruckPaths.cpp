/*
 * Spawns fuelled trucks and lays the paths they drive. A path is a linked list of target points,
 * filled in the order given; DrivePath hands it to a truck and starts the autopilot.
 */
#include "TruckPaths.h"

#include "Buildings.h"
#include "Inventory/KRInventoryComponent.h"
#include "Resources/KRItemDescriptor.h"

AKRWheeledVehicle* SpawnTruck(UWorld* World, const FVector& Location, double Yaw, const TCHAR* Package)
{
	AKRWheeledVehicle* const Truck = World->SpawnActor<AKRWheeledVehicle>(LoadContentClass(Package), FTransform(FRotator(0, Yaw, 0), Location));
	UClass* const Peat = LoadContentClass(TEXT("Generators/Desc_Peat"));
	// One whole stack of peat goes into the fuel inventory.
	Truck->GetFuelInventory()->AddStack(FInventoryStack(UKRItemDescriptor::GetStackSize(Peat), Peat));
	return Truck;
}

AKRDrivingTargetList* LayPath(UWorld* World, const TArray<FPathPoint>& Points, const TCHAR* TruckPackage)
{
	AKRDrivingTargetList* const Path = World->SpawnActor<AKRDrivingTargetList>();
	Path->SetVehicleType(LoadContentClass(TruckPackage));
	UClass* const PointClass = LoadContentClass(TEXT("WheeledVehicles/Waymark"));
	for (int32 Index = 0; Index < Points.Num(); ++Index)
	{
		const FPathPoint& Point = Points[Index];
		// Each point faces the next, and the last faces the first: of four points, index 3 looks
		// at (3 + 1) % 4 = 0.
		const FVector Direction = Points[(Index + 1) % Points.Num()].Location - Point.Location;
		const FTransform Transform(Direction.Rotation(), Point.Location);
		AKRTargetPoint* const Target = World->SpawnActorDeferred<AKRTargetPoint>(PointClass, Transform, Path);
		// Speed, waiting time and the place in the list are set before the point finishes
		// spawning.
		Target->SetTargetSpeed(Point.Speed);
		Target->SetWaitTime(Point.WaitTime);
		Path->AppendItem(Target);
		Target->FinishSpawning(Transform);
	}
	return Path;
}

AKRDrivingTargetList* LayRoundPath(UWorld* World, const FVector& Center, double Radius, int32 NumPoints, int32 Speed)
{
	TArray<FPathPoint> Points;
	for (int32 Index = 0; Index < NumPoints; ++Index)
	{
		// Multiplying by 360.0 first keeps the division from being one of integers: point 1 of 8
		// lies at 45 degrees.
		Points.Add({ Center + FRotator(0, 360.0 * Index / NumPoints, 0).Vector() * Radius, Speed });
	}
	return LayPath(World, Points);
}

void DrivePath(AKRWheeledVehicle& Truck, AKRDrivingTargetList& Path)
{
	// The path is loaded before the autopilot is switched on and the truck is entered without a
	// character.
	Truck.Server_LoadPath(&Path);
	Truck.SetIsAutopilotEnabled(true);
	Truck.SelfDriverEnter(nullptr);
}

TArray<AKRTargetPoint*> PointsOf(const AKRDrivingTargetList& Path)
{
	TArray<AKRTargetPoint*> Points;
	// Follows the links from the first point, and relies on the last one having no next.
	for (AKRTargetPoint* Point = Path.GetFirst(); Point; Point = Point->GetNext())
	{
		Points.Add(Point);
	}
	return Points;
}
