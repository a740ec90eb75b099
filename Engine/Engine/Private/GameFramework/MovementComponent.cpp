/*
 * Moves one scene component on behalf of its actor and answers questions about its surroundings,
 * such as gravity and water. SetUpdatedComponent chooses what is moved and must have run before
 * moves have an effect. SafeMoveUpdatedComponent builds on the plain move and frees a stuck shape,
 * and SlideAlongSurface builds on that to carry a blocked move along walls. The pawn variant
 * stores no input itself: it passes input to the pawn and takes it back from there.
 */
#include "GameFramework/MovementComponent.h"

#include "AI/NavigationSystemBase.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "FreePlaceSearch.h"
#include "GameFramework/Character.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PawnMovementComponent.h"
#include "GameFramework/PhysicsVolume.h"

UMovementComponent::UMovementComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	PrimaryComponentTick.TickGroup = TG_PrePhysics;
	PrimaryComponentTick.bCanEverTick = true;
	bWantsInitializeComponent = true;
	bAutoActivate = true;
}

void UMovementComponent::InitializeComponent()
{
	Super::InitializeComponent();
	if (AActor* const Owner = GetOwner())
	{
		// A component chosen earlier is kept; the root is only the fallback.
		SetUpdatedComponent(UpdatedComponent ? UpdatedComponent.Get() : Owner->GetRootComponent());
		// Makes the actor tick after this component, so the actor's own tick sees the moved
		// position.
		Owner->AddTickPrerequisiteComponent(this);
	}
}

void UMovementComponent::SetUpdatedComponent(USceneComponent* NewUpdatedComponent)
{
	// The old component is unhooked first, otherwise it would go on reporting volume changes here.
	// Passing the same component again is fine, since it is unhooked and then hooked up anew.
	if (UpdatedComponent)
	{
		UpdatedComponent->SetShouldUpdatePhysicsVolume(false);
		UpdatedComponent->PhysicsVolumeChangedDelegate.RemoveDynamic(this, &UMovementComponent::PhysicsVolumeChanged);
	}
	UpdatedComponent = IsValid(NewUpdatedComponent) ? NewUpdatedComponent : nullptr;
	// Null when the updated component is a plain scene component. Moves still work then, but
	// sweeps by shape and the way out of a penetration return false.
	UpdatedPrimitive = Cast<UPrimitiveComponent>(UpdatedComponent);
	if (UpdatedComponent)
	{
		UpdatedComponent->SetShouldUpdatePhysicsVolume(true);
		UpdatedComponent->PhysicsVolumeChangedDelegate.AddUniqueDynamic(this, &UMovementComponent::PhysicsVolumeChanged);
	}
}

// Compares squares, which saves a root, with 1% of slack on the square. For a maximum of 600 the
// limit is 363600, so a speed of 602 passes and 603 exceeds it. A negative maximum counts as 0.
bool UMovementComponent::IsExceedingMaxSpeed(float MaxSpeed) const { return Velocity.SizeSquared() > FMath::Square(FMath::Max(MaxSpeed, 0.f)) * 1.01; }

void UMovementComponent::StopMovementImmediately()
{
	Velocity = FVector::ZeroVector;
	UpdateComponentVelocity();
}

void UMovementComponent::UpdateComponentVelocity()
{
	if (UpdatedComponent)
	{
		UpdatedComponent->ComponentVelocity = Velocity;
	}
}

APhysicsVolume* UMovementComponent::GetPhysicsVolume() const
{
	if (UpdatedComponent)
	{
		return UpdatedComponent->GetPhysicsVolume();
	}
	return GetWorld() ? GetWorld()->GetDefaultPhysicsVolume() : nullptr;
}

float UMovementComponent::GetGravityZ() const
{
	const APhysicsVolume* const Volume = GetPhysicsVolume();
	return Volume ? Volume->GetGravityZ() : 0.f;
}

bool UMovementComponent::IsInWater() const
{
	const APhysicsVolume* const Volume = GetPhysicsVolume();
	return Volume && Volume->bWaterVolume;
}

FVector UMovementComponent::ConstrainDirectionToPlane(FVector Direction) const
{
	// Takes out the part along the normal: with normal (0, 1, 0), a direction of (3, 4, 0) becomes
	// (3, 0, 0).
	return bConstrainToPlane ? FVector::VectorPlaneProject(Direction, PlaneConstraintNormal) : Direction;
}

// ---------------------------------------------------------------------------------------------------------------------
// Moving

bool UMovementComponent::MoveUpdatedComponent(const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* OutHit, ETeleportType Teleport)
{
	return UpdatedComponent && UpdatedComponent->MoveComponent(ConstrainDirectionToPlane(Delta), NewRotation, bSweep, OutHit, MOVECOMP_NoFlags, Teleport);
}

bool UMovementComponent::MoveUpdatedComponent(const FVector& Delta, const FRotator& NewRotation, bool bSweep, FHitResult* OutHit, ETeleportType Teleport)
{
	return MoveUpdatedComponent(Delta, NewRotation.Quaternion(), bSweep, OutHit, Teleport);
}

bool UMovementComponent::SafeMoveUpdatedComponent(const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult& OutHit, ETeleportType Teleport)
{
	OutHit.Reset();
	const bool bMoved = MoveUpdatedComponent(Delta, NewRotation, bSweep, &OutHit, Teleport);
	// A start inside geometry is resolved first, then the full move is tried again. The caller's
	// hit then describes the second try, not the penetration.
	if (OutHit.bStartPenetrating && ResolvePenetration(GetPenetrationAdjustment(OutHit), OutHit, NewRotation))
	{
		return MoveUpdatedComponent(Delta, NewRotation, bSweep, &OutHit, Teleport);
	}
	return bMoved;
}

FVector UMovementComponent::GetPenetrationAdjustment(const FHitResult& Hit) const
{
	// Pushes slightly further than the measured depth, so the shape does not end up exactly
	// touching. A depth of 2 gives a push of 2.25 along the normal.
	constexpr double Gap = 0.25;
	return Hit.bStartPenetrating ? Hit.Normal * (Hit.PenetrationDepth + Gap) : FVector::ZeroVector;
}

bool UMovementComponent::ResolvePenetrationImpl(const FVector& Adjustment, const FHitResult& Hit, const FQuat& NewRotation)
{
	if (!UpdatedPrimitive)
	{
		return false;
	}
	const FVector Start = UpdatedPrimitive->GetComponentLocation();
	const FFreePlaceSearch Search(*GetWorld(), *UpdatedPrimitive, UpdatedPrimitive->GetComponentQuat());
	FVector Place = Start;
	// Only the server takes a character to another place. On a client, a vehicle may stand a centimetre further on, and reach into a character who is free.
	// A projectile stays where it is stuck.
	const bool bMayLeave = Cast<ACharacter>(GetOwner()) && GetOwner()->HasAuthority();
	// The small push is tried first, and the search for ground runs only if that fails and the
	// owner may leave its place. The move teleports without a sweep, because a sweep would begin
	// in the penetration that is being left.
	return (Search.PushFree(Place, Adjustment) || (bMayLeave && Search.FindGround(Place)))
		&& MoveUpdatedComponent(Place - Start, NewRotation, false, nullptr, ETeleportType::TeleportPhysics);
}

FVector UMovementComponent::ComputeSlideVector(const FVector& Delta, const float Time, const FVector& Normal, const FHitResult& Hit) const
{
	// Keeps the part of the move that runs along the surface, scaled by the share of time left.
	// Delta (10, 0, -10) on a floor with normal (0, 0, 1) and Time 0.5 gives (5, 0, 0).
	return FVector::VectorPlaneProject(Delta, Normal) * Time;
}

float UMovementComponent::SlideAlongSurface(const FVector& Delta, float Time, const FVector& Normal, FHitResult& Hit, bool bHandleImpact)
{
	constexpr int32 MaxSurfaces = 2;
	if (!Hit.bBlockingHit || !UpdatedComponent)
	{
		return 0.f;
	}

	const FVector FirstNormal = Normal; // Normal may refer into Hit, which the moves overwrite.
	FVector Slide = ComputeSlideVector(Delta, Time, FirstNormal, Hit);
	float Moved = 0.f;
	// Stops as soon as the slide would no longer lead forward along the original move, which
	// prevents jitter back and forth in a corner.
	for (int32 Surface = 0; Surface < MaxSurfaces && (Slide | Delta) > 0.0; ++Surface)
	{
		SafeMoveUpdatedComponent(Slide, UpdatedComponent->GetComponentQuat(), true, Hit);
		// Adds the share of what was still left. Hit times of 0.4 and then 0.5 give 0.4 and then
		// 0.4 + 0.6 * 0.5 = 0.7. A free slide has time 1 and brings the sum to 1.
		Moved += (1.f - Moved) * Hit.Time;
		// Ends the loop both when nothing was hit and when the shape is still stuck, as a hit that
		// starts in penetration does not count as valid.
		if (!Hit.IsValidBlockingHit())
		{
			break;
		}
		if (bHandleImpact)
		{
			HandleImpact(Hit, Moved * Time, Slide);
		}
		const FVector Rest = Slide * (1.f - Hit.Time);
		Slide = ComputeSlideVector(Rest, 1.f, Hit.Normal, Hit);
		// The second surface turned the slide back into the first one, so only the line where both
		// meet is left. Walls with normals (1, 0, 0) and (0, 1, 0) leave just vertical movement.
		if ((Slide | FirstNormal) < 0.0)
		{
			Slide = Rest.ProjectOnToNormal((FirstNormal ^ Hit.Normal).GetSafeNormal());
		}
	}
	return Moved;
}

// Copies the responses and ignore lists of the moved primitive, so a query treats obstacles as a
// real move would. Without a primitive both parameters keep the caller's values.
void UMovementComponent::InitCollisionParams(FCollisionQueryParams& OutParams, FCollisionResponseParams& OutResponseParam) const
{
	if (!UpdatedPrimitive)
	{
		return;
	}
	OutResponseParam.CollisionResponse = UpdatedPrimitive->GetCollisionResponseToChannels();
	for (const AActor* const Actor : UpdatedPrimitive->MoveIgnoreActors)
	{
		OutParams.AddIgnoredActor(Actor);
	}
	for (const UPrimitiveComponent* const Component : UpdatedPrimitive->MoveIgnoreComponents)
	{
		OutParams.AddIgnoredComponent(Component);
	}
}

bool UMovementComponent::SweepLikeUpdatedComponent(FHitResult& OutHit, const FVector& Start, const FVector& End, const FCollisionShape& Shape) const
{
	static const FName TraceTag(TEXT("MovementSweep"));
	// Done before the early return, so the hit holds this sweep's start and end even when nothing
	// is traced.
	OutHit.Init(Start, End);
	if (!UpdatedPrimitive || !UpdatedPrimitive->IsQueryCollisionEnabled())
	{
		return false;
	}
	FCollisionQueryParams Params(TraceTag, false, GetOwner());
	FCollisionResponseParams Responses;
	InitCollisionParams(Params, Responses);
	return GetWorld()->SweepSingleByChannel(
		OutHit, Start, End, UpdatedPrimitive->GetComponentQuat(), UpdatedPrimitive->GetCollisionObjectType(), Shape, Params, Responses);
}

// ---------------------------------------------------------------------------------------------------------------------
// Navigation

FVector UNavMovementComponent::GetActorFeetLocation() const
{
	if (!UpdatedComponent)
	{
		return FNavigationSystem::InvalidLocation;
	}
	const FBoxSphereBounds& Bounds = UpdatedComponent->Bounds;
	// The bottom centre of the bounds: an origin at Z 100 with an extent of 90 gives feet at 10.
	return FVector(Bounds.Origin.X, Bounds.Origin.Y, Bounds.Origin.Z - Bounds.BoxExtent.Z);
}

void UNavMovementComponent::UpdateNavAgent(const AActor& ObjectToUpdateFrom)
{
	float Radius = 0.f;
	float HalfHeight = 0.f;
	ObjectToUpdateFrom.GetSimpleCollisionCylinder(Radius, HalfHeight);
	NavAgentProps.AgentRadius = Radius;
	// The cylinder reports half its height while the agent wants all of it, so 88 becomes 176.
	NavAgentProps.AgentHeight = HalfHeight * 2.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// The input of a pawn

void UPawnMovementComponent::SetUpdatedComponent(USceneComponent* NewUpdatedComponent)
{
	Super::SetUpdatedComponent(NewUpdatedComponent);
	// The input functions below depend on this pointer. If the moved component does not belong to
	// a pawn, added input is dropped and reads return zero.
	PawnOwner = NewUpdatedComponent ? Cast<APawn>(NewUpdatedComponent->GetOwner()) : nullptr;
}

void UPawnMovementComponent::AddInputVector(FVector WorldVector, bool bForce)
{
	if (PawnOwner)
	{
		// The qualified name calls APawn's own version, even where a subclass overrides it.
		PawnOwner->APawn::AddMovementInput(WorldVector, 1.f, bForce);
	}
}

// Path following feeds the same accumulator as a player's input, so both are consumed in the same
// way.
void UPawnMovementComponent::RequestPathMove(const FVector& MoveInput) { AddInputVector(MoveInput); }

FVector UPawnMovementComponent::GetLastInputVector() const { return PawnOwner ? PawnOwner->GetLastMovementInputVector() : FVector::ZeroVector; }

FVector UPawnMovementComponent::ConsumeInputVector() { return PawnOwner ? PawnOwner->ConsumeMovementInputVector() : FVector::ZeroVector; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(MovementComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavMovementComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(PawnMovementComponent)
