#include "Engine/World.h"
#include "Kismet/GameplayStatics.h"

bool UGameplayStatics::SuggestProjectileVelocity_CustomArc(
	const UObject* WorldContextObject, FVector& OutLaunchVelocity, FVector StartPos, FVector EndPos, float OverrideGravityZ, float ArcParam)
{
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	const FVector Way = EndPos - StartPos;
	if (!World || Way.IsNearlyZero())
	{
		return false;
	}
	const double GravityZ = FMath::IsNearlyZero(OverrideGravityZ) ? World->GetGravityZ() : OverrideGravityZ;
	const FVector Direction = FMath::Lerp(Way.GetSafeNormal(), FVector::UpVector, double(ArcParam)).GetSafeNormal();

	// Without gravity, the projectile would pass this far above its goal. Gravity must make it fall so far in the time that the way takes.
	const double Distance = Way.Size2D();
	const double Cosine = Direction.Size2D();
	const double Fall = Cosine > UE_SMALL_NUMBER ? Distance * Direction.Z / Cosine - Way.Z : 0.0;
	if (GravityZ >= 0.0 || Fall <= UE_KINDA_SMALL_NUMBER)
	{
		return false;
	}
	const double FlightTime = FMath::Sqrt(2.0 * Fall / -GravityZ);
	OutLaunchVelocity = Direction * (Distance / Cosine / FlightTime);
	return true;
}
