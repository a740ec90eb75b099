#include "GameFramework/Character.h"

#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "GameFramework/CharacterMovementComponent.h"

FName ACharacter::MeshComponentName(TEXT("CharacterMesh0"));
FName ACharacter::CapsuleComponentName(TEXT("CollisionCylinder"));
FName ACharacter::CharacterMovementComponentName(TEXT("CharMoveComp"));

ACharacter::ACharacter(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	CapsuleComponent = CreateDefaultSubobject<UCapsuleComponent>(CapsuleComponentName);
	CapsuleComponent->InitCapsuleSize(34.f, 88.f);
	CapsuleComponent->SetCollisionProfileName(TEXT("Pawn"));
	RootComponent = CapsuleComponent;
	bUseControllerRotationYaw = true;

	CharacterMovement = CreateDefaultSubobject<UCharacterMovementComponent>(CharacterMovementComponentName);
	if (CharacterMovement)
	{
		CharacterMovement->UpdatedComponent = CapsuleComponent;
	}

	Mesh = CreateOptionalDefaultSubobject<USkeletalMeshComponent>(MeshComponentName);
	if (Mesh)
	{
		Mesh->SetupAttachment(CapsuleComponent);
		Mesh->SetCollisionProfileName(TEXT("CharacterMesh"));
		Mesh->SetGenerateOverlapEvents(false);
	}
}

UPawnMovementComponent* ACharacter::GetMovementComponent() const { return CharacterMovement; }

float ACharacter::GetDefaultHalfHeight() const
{
	const ACharacter* Default = GetDefault<ACharacter>(GetClass());
	return Default->CapsuleComponent ? Default->CapsuleComponent->GetScaledCapsuleHalfHeight() : Super::GetDefaultHalfHeight();
}

void ACharacter::GetSimpleCollisionCylinder(float& CollisionRadius, float& CollisionHalfHeight) const
{
	CapsuleComponent->GetScaledCapsuleSize(CollisionRadius, CollisionHalfHeight);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Character)
