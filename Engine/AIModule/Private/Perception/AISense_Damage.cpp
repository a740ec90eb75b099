#include "Perception/AISense_Damage.h"

#include "Engine/World.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AISense_Damage)

void UAISense_Damage::ReportDamageEvent(
	UObject* WorldContextObject, AActor* DamagedActor, AActor* Instigator, float DamageAmount, FVector EventLocation, FVector HitLocation, FName Tag)
{
	if (UAIDamageReports* const Reports = UWorld::GetSubsystem<UAIDamageReports>(WorldContextObject ? WorldContextObject->GetWorld() : nullptr))
	{
		if (Reports->Events.Num() == UAIDamageReports::MaxEvents)
		{
			Reports->Events.RemoveAt(0);
		}
		Reports->Events.Add({ DamageAmount, EventLocation, HitLocation, DamagedActor, Instigator, Tag });
	}
}
