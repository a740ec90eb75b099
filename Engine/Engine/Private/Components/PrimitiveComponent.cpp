/*
 * Gives a component a body in the physics scene, moves it with collision, and tracks what it
 * overlaps. Changed settings go through UpdateBodies, which creates, updates or removes the body,
 * and then through UpdateOverlaps, whose queries depend on those settings. A move sweeps the
 * shape, stops short of the first block, and passes on the overlaps met on the way. Both
 * components of an overlap list it in OverlappingComponents, and BeginComponentOverlap and
 * EndComponentOverlap keep the two lists in step. Events run arbitrary code that may destroy
 * components, so lists are copied before loops that notify, and validity is checked again after
 * broadcasts.
 */
#include "Components/PrimitiveComponent.h"

#include "Components/BrushComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/Pawn.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "Physics/PhysicsScene.h"

UPrimitiveComponent::UPrimitiveComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, CastShadow(false)
	, bCastContactShadow(true)
	, bCastHiddenShadow(false)
	, bAffectDistanceFieldLighting(true)
	, bAffectDynamicIndirectLighting(true)
	, bRenderInMainPass(true)
	, bRenderInDepthPass(true)
	, bVisibleInRayTracing(true)
	, bUseAsOccluder(true)
	, bOnlyOwnerSee(false)
	, bOwnerNoSee(false)
	, bRenderCustomDepth(false)
	, bReceivesDecals(true)
	, CanCharacterStepUpOn(ECB_Yes)
	, bGenerateOverlapEvents(true)
{
	static const FName BlockAllDynamic(TEXT("BlockAllDynamic"));
	BodyInstance.SetCollisionProfileName(BlockAllDynamic);
	SetCanEverAffectNavigation(true);
}

FCustomPrimitiveData UPrimitiveComponent::GetDefaultCustomPrimitiveData() const
{
	// A template is its own default; other components use the object they were created from.
	const UPrimitiveComponent* Template = IsTemplate() ? this : Cast<UPrimitiveComponent>(GetArchetype());
	return Template ? Template->GetCustomPrimitiveData() : FCustomPrimitiveData();
}

void UPrimitiveComponent::SetCustomPrimitiveDataFloat(int32 DataIndex, float Value)
{
	constexpr int32 MaxFloats = 36;
	if (DataIndex >= 0 && DataIndex < MaxFloats)
	{
		if (DataIndex >= CustomPrimitiveData.Num())
		{
			// Gaps are filled with zeros: setting index 5 in an empty array gives six values.
			// Indices outside of 0 to 35 are ignored.
			CustomPrimitiveData.SetNumZeroed(DataIndex + 1);
		}
		CustomPrimitiveData[DataIndex] = Value;
	}
}

void UPrimitiveComponent::SetCustomPrimitiveDataVector2(int32 DataIndex, FVector2D Value)
{
	SetCustomPrimitiveDataFloat(DataIndex, static_cast<float>(Value.X));
	SetCustomPrimitiveDataFloat(DataIndex + 1, static_cast<float>(Value.Y));
}

void UPrimitiveComponent::SetCustomPrimitiveDataVector3(int32 DataIndex, FVector Value)
{
	SetCustomPrimitiveDataVector2(DataIndex, FVector2D(Value));
	SetCustomPrimitiveDataFloat(DataIndex + 2, static_cast<float>(Value.Z));
}

// The vector setters build on each other down to single floats, and the range is checked for each
// float. At index 34, the first two values are stored and the last two dropped.
void UPrimitiveComponent::SetCustomPrimitiveDataVector4(int32 DataIndex, FVector4 Value)
{
	SetCustomPrimitiveDataVector3(DataIndex, FVector(Value));
	SetCustomPrimitiveDataFloat(DataIndex + 3, static_cast<float>(Value.W));
}

bool UPrimitiveComponent::WasRecentlyRendered(float Tolerance) const
{
	const UWorld* World = GetWorld();
	return World && World->GetTimeSeconds() - LastRenderTime <= Tolerance;
}

// Returns the dynamic instance in the slot, and creates one from the slot's material only if it is
// not dynamic yet. Repeated calls without a source therefore return the same instance. The result
// is null if the slot has no material.
UMaterialInstanceDynamic* UPrimitiveComponent::CreateDynamicMaterialInstance(int32 ElementIndex, UMaterialInterface* SourceMaterial)
{
	if (SourceMaterial)
	{
		SetMaterial(ElementIndex, SourceMaterial);
	}
	UMaterialInterface* const Material = GetMaterial(ElementIndex);
	UMaterialInstanceDynamic* Instance = Cast<UMaterialInstanceDynamic>(Material);
	if (Material && !Instance)
	{
		Instance = UMaterialInstanceDynamic::Create(Material, this);
		SetMaterial(ElementIndex, Instance);
	}
	return Instance;
}

void UPrimitiveComponent::PostLoad()
{
	Super::PostLoad();
	BodyInstance.LoadProfileData(); // content may have set only the name of the profile
	if (LDMaxDrawDistance > 0.f)
	{
		// Zero means that no distance is set, so it must not win as the minimum. 5000 and 3000
		// give 3000, and so do 0 and 3000.
		CachedMaxDrawDistance = CachedMaxDrawDistance > 0.f ? FMath::Min(CachedMaxDrawDistance, LDMaxDrawDistance) : LDMaxDrawDistance;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The body in the world

FPhysicsScene* UPrimitiveComponent::GetPhysicsScene() const
{
	// The scene is null while the component is unregistered, so callers that can run then have to
	// check it.
	const UWorld* World = IsRegistered() ? GetWorld() : nullptr;
	return World ? World->GetPhysicsScene() : nullptr;
}

// Collects what the physics scene needs to filter queries and to find the way back to this
// component. Item distinguishes the bodies of one component, such as instances. The information is
// a snapshot, so it has to be sent again after a setting changes.
FSpatialBodyInfo UPrimitiveComponent::GetBodyInfo(int32 Item) const
{
	FSpatialBodyInfo Info;
	Info.OwnerId = GetOwner() ? GetOwner()->GetUniqueID() : 0;
	Info.ComponentId = GetUniqueID();
	Info.Item = Item;
	// Keeps the lowest five bits, which gives a value from 0 to 31.
	Info.ObjectType = static_cast<uint8>(BodyInstance.GetObjectType()) & 31;
	Info.bMovable = Mobility == EComponentMobility::Movable;
	Info.bQuery = IsQueryCollisionEnabled();
	Info.bPhysics = IsPhysicsCollisionEnabled();
	Info.Responses = UE::Space::ToSpatial(BodyInstance.GetResponseToChannels());
	Info.UserData = const_cast<UPrimitiveComponent*>(this);
	return Info;
}

// Brings the body in line with the current state, whatever changed. It serves creation and
// destruction alike: without physics state, collision or geometry the body is removed, otherwise
// it is added or updated.
void UPrimitiveComponent::UpdateBodies(bool bShapeChanged)
{
	FPhysicsScene* Scene = GetPhysicsScene();
	if (!Scene)
	{
		return;
	}
	const TSharedPtr<const FCollisionGeometry> Geometry = bPhysicsStateCreated && IsCollisionEnabled() ? GetCollisionGeometry() : nullptr;
	if (!Geometry)
	{
		if (Body != INDEX_NONE)
		{
			Scene->Spatial.RemoveBody(Body);
			Body = INDEX_NONE;
		}
		return;
	}
	if (Body == INDEX_NONE)
	{
		Body = Scene->Spatial.AddBody(Geometry, GetBodyTransform(), GetBodyInfo());
	}
	else
	{
		Scene->Spatial.SetInfo(Body, GetBodyInfo());
		if (bShapeChanged)
		{
			// The information is always sent, but the geometry only if the caller says that the
			// shape changed.
			Scene->Spatial.SetGeometry(Body, Geometry);
		}
	}
	UpdateSimulation();
}

void UPrimitiveComponent::OnRegister()
{
	Super::OnRegister();
	// Components that are created at run time do not pass through PostLoad, so the profile is also
	// loaded here.
	BodyInstance.LoadProfileData();
}

void UPrimitiveComponent::OnUnregister()
{
	// Overlaps end while the component is still registered, and the other components drop their
	// entries for it.
	ClearComponentOverlaps(true, false);
	Super::OnUnregister();
}

void UPrimitiveComponent::OnCreatePhysicsState()
{
	Super::OnCreatePhysicsState();
	BodyInstance.OwnerComponent = this;
	// UpdateBodies reads bPhysicsStateCreated, so it has to run after the base class has handled
	// the state.
	UpdateBodies(true);
	if (GetOwner() && GetOwner()->HasActorBegunPlay()) // otherwise the actor updates all its overlaps when it begins play
	{
		UpdateOverlaps();
	}
}

void UPrimitiveComponent::OnDestroyPhysicsState()
{
	Super::OnDestroyPhysicsState();
	UpdateBodies(true);
}

void UPrimitiveComponent::OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport)
{
	Super::OnUpdateTransform(UpdateTransformFlags, Teleport);
	if (Body != INDEX_NONE)
	{
		GetPhysicsScene()->Spatial.MoveBody(Body, GetBodyTransform());
	}
}

// The bodies have to be updated before the overlaps, so that the search works with the new
// settings. Before registration there is nothing to update.
void UPrimitiveComponent::CollisionChanged(bool bShapeChanged)
{
	if (IsRegistered())
	{
		UpdateBodies(bShapeChanged);
		UpdateOverlaps();
	}
}

void UPrimitiveComponent::OnActorEnableCollisionChanged()
{
	Super::OnActorEnableCollisionChanged();
	CollisionChanged();
}

// ---------------------------------------------------------------------------------------------------------------------
// What it collides with

ECollisionEnabled::Type UPrimitiveComponent::GetCollisionEnabled() const
{
	const AActor* Owner = GetOwner();
	// An actor with collision turned off overrides the setting of its components, which is kept
	// for when it is turned on again.
	return Owner && !Owner->GetActorEnableCollision() ? ECollisionEnabled::NoCollision : BodyInstance.GetCollisionEnabled();
}

// Unlike the other setters, this one can leave the overlaps as they are, which saves a search if
// the caller updates them later.
void UPrimitiveComponent::SetCollisionProfileName(FName InCollisionProfileName, bool bUpdateOverlaps)
{
	BodyInstance.SetCollisionProfileName(InCollisionProfileName);
	if (IsRegistered())
	{
		UpdateBodies(false);
		if (bUpdateOverlaps)
		{
			UpdateOverlaps();
		}
	}
}

void UPrimitiveComponent::SetCollisionEnabled(ECollisionEnabled::Type NewType)
{
	// Compares with the component's own setting. GetCollisionEnabled would report NoCollision
	// while the actor's collision is off and could hide a change.
	if (BodyInstance.GetCollisionEnabled() != NewType)
	{
		BodyInstance.SetCollisionEnabled(NewType);
		CollisionChanged();
	}
}

void UPrimitiveComponent::SetCollisionObjectType(ECollisionChannel Channel)
{
	BodyInstance.SetObjectType(Channel);
	CollisionChanged();
}

void UPrimitiveComponent::SetCollisionResponseToChannel(ECollisionChannel Channel, ECollisionResponse NewResponse)
{
	if (BodyInstance.SetResponseToChannel(Channel, NewResponse))
	{
		// Skipped if the response was already set, since updating the overlaps is costly.
		CollisionChanged();
	}
}

void UPrimitiveComponent::SetCollisionResponseToAllChannels(ECollisionResponse NewResponse)
{
	if (BodyInstance.SetResponseToAllChannels(NewResponse))
	{
		CollisionChanged();
	}
}

void UPrimitiveComponent::SetGenerateOverlapEvents(bool bInGenerateOverlapEvents)
{
	if (bGenerateOverlapEvents != bInGenerateOverlapEvents)
	{
		bGenerateOverlapEvents = bInGenerateOverlapEvents;
		if (IsRegistered())
		{
			// Turning the events off also leads here, and UpdateOverlapsImpl then ends all current
			// overlaps.
			UpdateOverlaps();
		}
	}
}

UPhysicalMaterial* UPrimitiveComponent::GetPhysicalMaterial() const { return BodyInstance.PhysMaterialOverride; }

bool UPrimitiveComponent::CanCharacterStepUp(APawn* Pawn) const
{
	return CanCharacterStepUpOn == ECB_Yes || (CanCharacterStepUpOn == ECB_Owner && GetOwner() && GetOwner()->CanBeBaseForCharacter(Pawn));
}

template<typename T> static void SetIgnored(TArray<TObjectPtr<T>>& List, T* Object, bool bShouldIgnore)
{
	// Each call also drops entries whose objects are no longer valid, so the lists do not fill up
	// with them. With a null object, this is all that happens.
	List.RemoveAllSwap([](const TObjectPtr<T>& Each) { return !IsValid(Each.Get()); });
	if (Object)
	{
		if (bShouldIgnore)
		{
			List.AddUnique(Object);
		}
		else
		{
			List.Remove(Object);
		}
	}
}

void UPrimitiveComponent::IgnoreActorWhenMoving(AActor* Actor, bool bShouldIgnore) { SetIgnored(MoveIgnoreActors, Actor, bShouldIgnore); }
void UPrimitiveComponent::IgnoreComponentWhenMoving(UPrimitiveComponent* Component, bool bShouldIgnore)
{
	SetIgnored(MoveIgnoreComponents, Component, bShouldIgnore);
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries against this component only

bool UPrimitiveComponent::LineTraceComponent(FHitResult& OutHit, const FVector Start, const FVector End, const FCollisionQueryParams& Params)
{
	FSpatialHit Hit;
	// A miss still returns a result that holds the start and end of the trace.
	OutHit = FHitResult(Start, End);
	if (Body == INDEX_NONE || !GetPhysicsScene()->Spatial.LineTraceBody(Body, Hit, Start, End))
	{
		return false;
	}
	OutHit = GetPhysicsScene()->MakeHit(Hit, Start, End, Params.bReturnPhysicalMaterial);
	return true;
}

bool UPrimitiveComponent::OverlapComponent(const FVector& Pos, const FQuat& Rot, const FCollisionShape& CollisionShape) const
{
	return Body != INDEX_NONE && GetPhysicsScene()->Spatial.OverlapBody(Body, *FCollisionGeometry::Make(CollisionShape), FTransform(Rot, Pos));
}

// Returns the distance to the collision and the nearest point on it. The result is -1 if there is
// none, and the point is then the given one.
float UPrimitiveComponent::GetClosestPointOnCollision(const FVector& Point, FVector& OutPointOnBody, FName BoneName) const
{
	OutPointOnBody = Point;
	if (Body != INDEX_NONE)
	{
		return static_cast<float>(GetPhysicsScene()->Spatial.DistanceToBody(Body, Point, OutPointOnBody));
	}
	const UBrushComponent* Brush = Cast<UBrushComponent>(this);
	// A brush may have physics state but no body in the scene. Its distance is then measured
	// directly on its geometry.
	const bool bHasShape = Brush && Brush->bAlwaysCreatePhysicsState && bPhysicsStateCreated;
	return bHasShape ? static_cast<float>(Brush->GetCollisionGeometry()->GetDistance(GetComponentTransform(), Point, &OutPointOnBody)) : -1.f;
}

bool UPrimitiveComponent::GetSquaredDistanceToCollision(const FVector& Point, float& OutSquaredDistance, FVector& OutClosestPointOnCollision) const
{
	const float Distance = GetClosestPointOnCollision(Point, OutClosestPointOnCollision);
	// This is meaningful only if the method returns true. The -1 for no collision is squared to 1
	// here.
	OutSquaredDistance = FMath::Square(Distance);
	return Distance >= 0.f;
}

FCollisionShape UPrimitiveComponent::GetCollisionShape(float Inflation) const
{
	// A negative inflation cannot turn the box inside out: an extent of 10 with an inflation of
	// -15 becomes 0.
	return FCollisionShape::MakeBox((Bounds.BoxExtent + Inflation).ComponentMax(FVector::ZeroVector));
}

// ---------------------------------------------------------------------------------------------------------------------
// Movement

/** Moves the end of a sweep back a little, so that the next one does not start inside of the body that was hit. */
static void PullBackHit(FHitResult& Hit, const FVector& Start, const FVector& End, const float Dist)
{
	// Time is a fraction of the move, so the distance is divided by its length. The result is
	// between 0.1 and 1 units, plus a thousandth of the move. For a move of 100, it is 0.01 +
	// 0.001, which turns a hit at 0.5 into 0.489. Dist must not be zero.
	const float Back = FMath::Clamp(0.1f, 0.1f / Dist, 1.f / Dist) + 0.001f;
	Hit.Time = FMath::Clamp(Hit.Time - Back, 0.f, 1.f);
}

/** Finds the bodies in the way, up to the first one that stops the component. A component that starts inside of a body may leave it. */
void UPrimitiveComponent::SweepForMove(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, EMoveComponentFlags MoveFlags) const
{
	const TSharedPtr<const FCollisionGeometry> Geometry = GetCollisionGeometry();
	if (!Geometry)
	{
		// Without geometry there are no hits, so nothing blocks the move.
		return;
	}
	FCollisionQueryParams Params(SCENE_QUERY_STAT(MoveComponent), false, GetOwner());
	for (const TObjectPtr<AActor>& Actor : MoveIgnoreActors)
	{
		Params.AddIgnoredActor(Actor.Get());
	}
	for (const TObjectPtr<UPrimitiveComponent>& Component : MoveIgnoreComponents)
	{
		Params.AddIgnoredComponent(Component.Get());
	}
	// The parameters already ignore the owner. This also covers a component that has none.
	Params.AddIgnoredComponent(this);

	const FPhysicsScene* Scene = GetPhysicsScene();
	const FVector Direction = (End - Start).GetSafeNormal();
	// A move leaves a body if it starts inside of it and goes along the normal. Moving along X
	// with a normal of (0.7, 0, 0.7) gives 0.7, which counts as leaving.
	// MOVECOMP_NeverIgnoreBlockingOverlaps turns this off.
	const auto IsLeft = [&](const FHitResult& Hit)
	{ return Hit.bStartPenetrating && !(MoveFlags & MOVECOMP_NeverIgnoreBlockingOverlaps) && (Hit.Normal | Direction) > 0.0; };
	FSpatialFilter Filter = FPhysicsScene::MakeFilter(GetCollisionObjectType(), Params, GetCollisionResponseToChannels());
	Scene->SweepMulti(OutHits, *Geometry, Start, End, GetComponentQuat(), GetBodyScale(), Filter, Params);
	const FHitResult* First = FHitResult::GetFirstBlockingHit(OutHits);
	if (First && IsLeft(*First))
	{
		// The first blocking body may be one that the component is allowed to leave, so the search goes on behind it.
		Filter.bThroughBlocks = true;
		Scene->SweepMulti(OutHits, *Geometry, Start, End, GetComponentQuat(), GetBodyScale(), Filter, Params);
		// Several blocks may remain now. MoveComponentImpl stops at the first one and ignores what
		// follows.
		OutHits.RemoveAll([&](const FHitResult& Hit) { return Hit.bBlockingHit && IsLeft(Hit); });
	}
}

// Moves the component by Delta and sets its rotation, and returns whether the transform changed.
// Only the movement is swept. A block shortens it, but the new rotation is applied in full. OutHit
// describes the block, or an unobstructed move if there was none.
bool UPrimitiveComponent::MoveComponentImpl(
	const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* OutHit, EMoveComponentFlags MoveFlags, ETeleportType Teleport)
{
	if (!IsValid(this))
	{
		if (OutHit)
		{
			*OutHit = FHitResult();
		}
		return false;
	}
	// A pending change to the transform has to be applied first, or the move would start from an
	// old location.
	ConditionalUpdateComponentToWorld();

	const FVector Start = GetComponentLocation(), End = Start + Delta;
	const FQuat OldRotation = GetComponentQuat();
	// A swept move has to be longer than 0.0004 units to count. Without a sweep, any length above
	// zero does.
	const double MinDistanceSq = bSweep ? FMath::Square(4.0 * UE_KINDA_SMALL_NUMBER) : 0.0;
	const bool bTurns = !NewRotation.Equals(OldRotation, 1.e-8);
	const bool bGoes = Delta.SizeSquared() > MinDistanceSq;
	if (OutHit)
	{
		*OutHit = FHitResult(Start, End);
	}
	if (!bGoes && !bTurns)
	{
		return true;
	}

	const bool bSkipPhysics = (MoveFlags & MOVECOMP_SkipPhysicsMove) != 0;
	FHitResult Block(Start, End);
	FVector Target = End;
	TArray<FOverlapInfo> Passed;
	if (bSweep && bGoes && IsRegistered() && IsQueryCollisionEnabled())
	{
		TArray<FHitResult> Hits;
		SweepForMove(Hits, Start, End, MoveFlags);
		// This loop relies on the hits being in order along the path: overlaps before the block
		// are collected, and those behind it are never reached.
		for (FHitResult& Hit : Hits)
		{
			if (Hit.bBlockingHit)
			{
				Block = Hit;
				if (!Block.bStartPenetrating)
				{
					PullBackHit(Block, Start, End, static_cast<float>(Delta.Size()));
				}
				Target = Start + Delta * Block.Time;
				if ((Target - Start).SizeSquared() <= MinDistanceSq)
				{
					// If almost nothing is left of the move, the component stays exactly where it
					// was, so repeated attempts do not creep towards the obstacle.
					Block.Time = 0.f;
					Target = Start;
				}
				break;
			}
			// Both components have to generate overlap events.
			if (bGenerateOverlapEvents && Hit.GetComponent() && Hit.GetComponent()->GetGenerateOverlapEvents())
			{
				Passed.AddUnique(FOverlapInfo(Hit));
			}
		}
	}

	const bool bMoved = InternalSetWorldLocationAndRotation(Target, NewRotation, bSkipPhysics, Teleport);
	if (bMoved && IsRegistered())
	{
		// The components that were passed are handed over because a search at the destination
		// would miss those already left behind.
		UpdateOverlaps(Passed.Num() > 0 ? &Passed : nullptr);
	}
	if (Block.bBlockingHit)
	{
		// Validity is checked again, because the overlap events above may have destroyed this
		// component.
		if (!(MoveFlags & MOVECOMP_DisableBlockingOverlapDispatch) && GetOwner() && IsValid(this) && Block.GetComponent())
		{
			GetOwner()->DispatchBlockingHit(this, Block.GetComponent(), true, Block);
		}
		if (OutHit)
		{
			*OutHit = Block;
		}
	}
	return bMoved;
}

// ---------------------------------------------------------------------------------------------------------------------
// Overlaps

/** Returns a number that identifies a body of a component. It is the greatest possible number if the component has been destroyed. */
static uint64 OverlapKey(const UPrimitiveComponent* Component, int32 BodyIndex)
{
	// The ID takes the upper 32 bits and the body index the lower ones: ID 7 and body 2 give
	// 30064771074. The cast to uint32 keeps an index of -1 from overwriting the ID.
	return Component ? static_cast<uint64>(Component->GetUniqueID()) << 32 | static_cast<uint32>(BodyIndex) : MAX_uint64;
}

/**
 * Returns the index of an overlap, or INDEX_NONE. A detector in a factory has hundreds, and comparing them by their operator would look up the components of
 * each.
 */
static int32 FindOverlap(const TArray<FOverlapInfo>& Overlaps, const FOverlapInfo& Wanted)
{
	return Overlaps.IndexOfByPredicate([&Wanted](const FOverlapInfo& Each)
		{ return Each.GetBodyIndex() == Wanted.GetBodyIndex() && Each.OverlapInfo.Component.HasSameIndexAndSerialNumber(Wanted.OverlapInfo.Component); });
}

// Compares the overlaps at the current location with the listed ones and reports the differences,
// then updates the attached children. It returns true if this component itself had no overlaps to
// search for.
bool UPrimitiveComponent::UpdateOverlapsImpl(const TArray<FOverlapInfo>* PendingOverlaps, bool bDoNotifies, const TArray<FOverlapInfo>* OverlapsAtEndLocation)
{
	// While an actor is being set up, its overlaps are not updated. It updates them all when it begins play.
	const AActor* Owner = GetOwner();
	if (!Owner || !(Owner->HasActorBegunPlay() || Owner->IsActorBeginningPlay()) || !IsRegistered())
	{
		return false;
	}

	bool bCanSkip = true;
	if (bGenerateOverlapEvents && IsQueryCollisionEnabled() && GetCollisionGeometry())
	{
		bCanSkip = false;
		if (PendingOverlaps) // these were found during the movement, and may no longer overlap
		{
			for (const FOverlapInfo& Overlap : *PendingOverlaps)
			{
				// These enter the list before it is compared with the search below. A component
				// that was passed completely therefore gets both its begin and its end event in
				// this call.
				BeginComponentOverlap(Overlap, bDoNotifies);
			}
		}

		TArray<FOverlapResult> Overlaps;
		FComponentQueryParams Params(SCENE_QUERY_STAT(UpdateOverlaps), false, Owner);
		// Blocking bodies are touched rather than overlapped, so they are left out.
		Params.bIgnoreBlocks = true;
		GetWorld()->ComponentOverlapMulti(Overlaps, this, GetComponentLocation(), GetComponentQuat(), Params);

		// A component in a factory may overlap hundreds of bodies, of which few change. Sets find the changes quickly.
		TSet<uint64> Before, Now;
		for (const FOverlapInfo& Old : OverlappingComponents)
		{
			Before.Add(OverlapKey(Old.OverlapInfo.Component.Get(true), Old.GetBodyIndex()));
		}
		// The changes are collected first, because beginning and ending overlaps modifies
		// OverlappingComponents and runs event handlers.
		TArray<FOverlapInfo> Come, Gone;
		for (const FOverlapResult& Overlap : Overlaps)
		{
			UPrimitiveComponent* Other = Overlap.GetComponent();
			if (Other && Other->GetGenerateOverlapEvents())
			{
				const uint64 Key = OverlapKey(Other, Overlap.ItemIndex);
				Now.Add(Key);
				if (!Before.Contains(Key))
				{
					Come.Emplace(Other, Overlap.ItemIndex);
				}
			}
		}
		for (const FOverlapInfo& Old : OverlappingComponents)
		{
			// A destroyed component has the key that stands for none, so its entry is not found
			// among the current ones and is dropped.
			if (!Now.Contains(OverlapKey(Old.OverlapInfo.Component.Get(true), Old.GetBodyIndex())))
			{
				Gone.Add(Old);
			}
		}
		for (const FOverlapInfo& Old : Gone)
		{
			EndComponentOverlap(Old, bDoNotifies);
		}
		for (const FOverlapInfo& New : Come)
		{
			BeginComponentOverlap(New, bDoNotifies);
		}
	}
	else if (OverlappingComponents.Num() > 0)
	{
		// A component that no longer takes part in overlaps ends those it still has.
		ClearComponentOverlaps(bDoNotifies, false);
	}

	// Copied, because event handlers may attach or detach children during the loop.
	const TArray<TObjectPtr<USceneComponent>> Children = GetAttachChildren();
	for (const TObjectPtr<USceneComponent>& Child : Children)
	{
		if (Child)
		{
			Child->UpdateOverlaps(nullptr, bDoNotifies);
		}
	}
	UpdatePhysicsVolume(bDoNotifies);
	return bCanSkip;
}

/** Returns whether two actors overlap. Visits the components of the actor that has fewer. */
static bool ActorsOverlap(const AActor* A, const AActor* B)
{
	return A && B && (A->GetComponents().Num() <= B->GetComponents().Num() ? A->IsOverlappingActor(B) : B->IsOverlappingActor(A));
}

// Enters the overlap in the lists of both components and then notifies components and actors. An
// overlap that is already listed is ignored, so it may be reported from both sides or repeatedly.
void UPrimitiveComponent::BeginComponentOverlap(const FOverlapInfo& OtherOverlap, bool bDoNotifies)
{
	UPrimitiveComponent* Other = OtherOverlap.OverlapInfo.GetComponent();
	if (!IsValid(this) || !IsValid(Other) || FindOverlap(OverlappingComponents, OtherOverlap) != INDEX_NONE)
	{
		return;
	}
	AActor* const Owner = GetOwner();
	AActor* const OtherOwner = Other->GetOwner();
	// Has to be evaluated before the lists change. The actors are told only about the first
	// overlap between them, and after the additions below they would already count as overlapping.
	const bool bTellActors = bDoNotifies && OtherOwner && !ActorsOverlap(Owner, OtherOwner);

	OverlappingComponents.Add(OtherOverlap);
	// The other component gets a single entry without a body index. If this one touches three
	// instances of it, it has three entries here, but there is one for this component over there.
	if (const FOverlapInfo Reverse(this); FindOverlap(Other->OverlappingComponents, Reverse) == INDEX_NONE)
	{
		Other->OverlappingComponents.Add(Reverse);
	}
	if (!bDoNotifies)
	{
		return;
	}
	OnComponentBeginOverlap.Broadcast(this, OtherOwner, Other, OtherOverlap.GetBodyIndex(), OtherOverlap.bFromSweep, OtherOverlap.OverlapInfo);
	// The handlers of the first broadcast may have destroyed the other component. The checks below
	// exist for the same reason.
	if (IsValid(Other))
	{
		const FHitResult Reversed = OtherOverlap.bFromSweep ? FHitResult::GetReversedHit(OtherOverlap.OverlapInfo) : OtherOverlap.OverlapInfo;
		Other->OnComponentBeginOverlap.Broadcast(Other, Owner, this, INDEX_NONE, OtherOverlap.bFromSweep, Reversed);
	}
	if (bTellActors)
	{
		if (IsValid(Owner))
		{
			Owner->NotifyActorBeginOverlap(OtherOwner);
			Owner->OnActorBeginOverlap.Broadcast(Owner, OtherOwner);
		}
		if (IsValid(OtherOwner))
		{
			OtherOwner->NotifyActorBeginOverlap(Owner);
			OtherOwner->OnActorBeginOverlap.Broadcast(OtherOwner, Owner);
		}
	}
}

// Undoes BeginComponentOverlap. The given overlap must not be a reference into
// OverlappingComponents, because it is still read after its entry has been removed; callers pass
// copies.
void UPrimitiveComponent::EndComponentOverlap(const FOverlapInfo& OtherOverlap, bool bDoNotifies, bool bSkipNotifySelf)
{
	const int32 Index = FindOverlap(OverlappingComponents, OtherOverlap);
	if (Index == INDEX_NONE)
	{
		return;
	}
	OverlappingComponents.RemoveAt(Index);
	// Also returns a component that is being destroyed, so that its list is still cleaned up.
	UPrimitiveComponent* Other = OtherOverlap.OverlapInfo.Component.Get(true);
	if (!Other)
	{
		return;
	}
	// With its last overlap, this component also leaves the list of the other one, which has an entry for each overlapping instance.
	TArray<int32, TInlineAllocator<4>> LeftBodies;
	const TWeakObjectPtr<UPrimitiveComponent> This(this);
	if (!IsOverlappingComponent(Other))
	{
		Other->OverlappingComponents.RemoveAll(
			[&This, &LeftBodies](const FOverlapInfo& Overlap)
			{
				const bool bIsThis = Overlap.OverlapInfo.Component.HasSameIndexAndSerialNumber(This);
				if (bIsThis)
				{
					// Only noted here and broadcast later, because a handler could change the list
					// while RemoveAll is working on it.
					LeftBodies.Add(Overlap.GetBodyIndex());
				}
				return bIsThis;
			});
	}
	if (!bDoNotifies)
	{
		return;
	}
	AActor* const Owner = GetOwner();
	AActor* const OtherOwner = Other->GetOwner();
	if (!bSkipNotifySelf && IsValid(this))
	{
		OnComponentEndOverlap.Broadcast(this, OtherOwner, Other, OtherOverlap.GetBodyIndex());
	}
	for (const int32 BodyIndex : LeftBodies)
	{
		if (IsValid(Other))
		{
			Other->OnComponentEndOverlap.Broadcast(Other, Owner, this, BodyIndex);
		}
	}
	// Evaluated after both lists have changed, so the actors are told only when their last overlap
	// has ended.
	if (OtherOwner && !ActorsOverlap(Owner, OtherOwner))
	{
		if (IsValid(Owner) && !bSkipNotifySelf)
		{
			Owner->NotifyActorEndOverlap(OtherOwner);
			Owner->OnActorEndOverlap.Broadcast(Owner, OtherOwner);
		}
		if (IsValid(OtherOwner) && Owner)
		{
			OtherOwner->NotifyActorEndOverlap(Owner);
			OtherOwner->OnActorEndOverlap.Broadcast(OtherOwner, Owner);
		}
	}
}

void UPrimitiveComponent::ClearComponentOverlaps(bool bDoNotifies, bool bSkipNotifySelf)
{
	// EndComponentOverlap removes entries from the list, so the loop needs a copy.
	const TArray<FOverlapInfo> Before = OverlappingComponents;
	for (const FOverlapInfo& Overlap : Before)
	{
		EndComponentOverlap(Overlap, bDoNotifies, bSkipNotifySelf);
	}
}

// Called before an instance is removed. Each overlapping component ends its overlap with that
// instance, and its entries for the remaining ones get the index that GetNewItem returns. Without
// this, they would refer to the wrong instances.
void UPrimitiveComponent::InstanceRemoved(int32 Item, TFunctionRef<int32(int32)> GetNewItem)
{
	// Ending the last overlap of another component removes its entry here, so the loop needs a
	// copy.
	const TArray<FOverlapInfo> Others = OverlappingComponents;
	for (const FOverlapInfo& Overlap : Others)
	{
		if (UPrimitiveComponent* Other = Overlap.OverlapInfo.GetComponent())
		{
			Other->EndComponentOverlap(FOverlapInfo(this, Item));
			for (FOverlapInfo& Mine : Other->OverlappingComponents)
			{
				// Entries without an index concern the component as a whole and need no new one.
				if (Mine.OverlapInfo.Component == this && Mine.OverlapInfo.Item != INDEX_NONE)
				{
					Mine.OverlapInfo.Item = GetNewItem(Mine.OverlapInfo.Item);
				}
			}
		}
	}
}

bool UPrimitiveComponent::IsOverlappingComponent(const UPrimitiveComponent* OtherComp) const
{
	// Compares the handles without looking up the objects, so a component that is being destroyed
	// still counts.
	const TWeakObjectPtr<UPrimitiveComponent> Wanted(const_cast<UPrimitiveComponent*>(OtherComp));
	return OverlappingComponents.ContainsByPredicate(
		[&Wanted](const FOverlapInfo& Overlap) { return Overlap.OverlapInfo.Component.HasSameIndexAndSerialNumber(Wanted); });
}

bool UPrimitiveComponent::IsOverlappingActor(const AActor* Other) const
{
	const TWeakObjectPtr<AActor> Wanted(const_cast<AActor*>(Other));
	return Other
		&& OverlappingComponents.ContainsByPredicate([&Wanted](const FOverlapInfo& Overlap)
			{ return Overlap.OverlapInfo.HitObjectHandle.HasSameIndexAndSerialNumber(Wanted) && Overlap.OverlapInfo.Component.IsValid(true); });
}

void UPrimitiveComponent::GetOverlappingActors(TArray<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter) const
{
	OverlappingActors.Reset();
	for (const FOverlapInfo& Overlap : OverlappingComponents)
	{
		const UPrimitiveComponent* Component = Overlap.OverlapInfo.GetComponent();
		AActor* Actor = Component ? Component->GetOwner() : nullptr;
		// Leaves out the component's own actor. Without a class filter, all others are accepted.
		if (Actor && Actor != GetOwner() && (!ClassFilter || Actor->IsA(ClassFilter)))
		{
			// An actor may overlap with several components or instances but is listed once.
			OverlappingActors.AddUnique(Actor);
		}
	}
}

void UPrimitiveComponent::GetOverlappingActors(TSet<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter) const
{
	TArray<AActor*> Actors;
	// Uses the array version, so that both follow the same rules.
	GetOverlappingActors(Actors, ClassFilter);
	OverlappingActors.Reset();
	OverlappingActors.Append(Actors);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(PrimitiveComponent)
