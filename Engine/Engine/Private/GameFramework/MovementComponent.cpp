#include "GameFramework/MovementComponent.h"

#include "Components/SceneComponent.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"

UMovementComponent::UMovementComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	PrimaryComponentTick.TickGroup = TG_PrePhysics;
	bWantsInitializeComponent = true;
	bAutoActivate = true;
}

void UMovementComponent::InitializeComponent()
{
	Super::InitializeComponent();
	SetUpdatedComponent(UpdatedComponent ? UpdatedComponent.Get() : GetOwner() ? GetOwner()->GetRootComponent() : nullptr);
}

void UMovementComponent::SetUpdatedComponent(USceneComponent* NewUpdatedComponent)
{
	if (UpdatedComponent)
	{
		UpdatedComponent->SetShouldUpdatePhysicsVolume(false);
	}
	UpdatedComponent = IsValid(NewUpdatedComponent) ? NewUpdatedComponent : nullptr;
	if (UpdatedComponent)
	{
		UpdatedComponent->SetShouldUpdatePhysicsVolume(true);
	}
}

void UPawnMovementComponent::SetUpdatedComponent(USceneComponent* NewUpdatedComponent)
{
	Super::SetUpdatedComponent(NewUpdatedComponent);
	PawnOwner = NewUpdatedComponent ? Cast<APawn>(NewUpdatedComponent->GetOwner()) : nullptr;
}

void UCharacterMovementComponent::SetUpdatedComponent(USceneComponent* NewUpdatedComponent)
{
	Super::SetUpdatedComponent(NewUpdatedComponent);
	CharacterOwner = Cast<ACharacter>(PawnOwner);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(MovementComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(PawnMovementComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(CharacterMovementComponent)
