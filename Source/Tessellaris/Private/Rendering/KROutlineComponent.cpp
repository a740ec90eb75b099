#include "Rendering/KROutlineComponent.h"

#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KROutlineComponent)

UKROutlineComponent* UKROutlineComponent::Get( const AActor* character )
{
	return character ? character->FindComponentByClass<UKROutlineComponent>() : nullptr;
}
