// The network side of actors and components: their roles, owners and relevance, and where a remote call runs.

#include "Components/ActorComponent.h"
#include "Components/PrimitiveComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Actor.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Misc/WorldAccessCheck.h"
#include "Net/Core/PushModel/PushModel.h"

// ---------------------------------------------------------------------------------------------------------------------
// Roles and owners

ENetMode AActor::GetNetMode() const
{
	const UWorld* World = GetWorld();
	return World ? World->GetNetMode() : NM_Standalone;
}

UNetDriver* AActor::GetNetDriver() const
{
	const UWorld* World = GetWorld();
	return World ? World->GetNetDriver() : nullptr;
}

void AActor::SetReplicates(bool bInReplicates)
{
	if (!HasAuthority())
	{
		return;
	}
	const bool bWasReplicated = bReplicates;
	RemoteRole = bInReplicates ? ROLE_SimulatedProxy : ROLE_None;
	bReplicates = bInReplicates;
	// The actor joins the network list only on the change from off to on, and only once it is
	// initialised. Setting the flag again does not add it a second time here.
	if (bReplicates && !bWasReplicated && bActorInitialized && GetWorld())
	{
		GetWorld()->AddNetworkActor(this);
	}
}

void AActor::SetAutonomousProxy(bool bInAutonomousProxy, bool bAllowForcePropertyCompare)
{
	// SetReplicates gives an actor that does not replicate a remote role of none, and this test
	// keeps that role from being overwritten.
	if (bReplicates)
	{
		RemoteRole = bInAutonomousProxy ? ROLE_AutonomousProxy : ROLE_SimulatedProxy;
		if (bAllowForcePropertyCompare)
		{
			ForcePropertyCompare();
		}
	}
}

void AActor::CopyRemoteRoleFrom(const AActor* CopyFromActor)
{
	// CopyFromActor must not be null, and this actor needs a world if the copied role is anything
	// other than none.
	RemoteRole = CopyFromActor->GetRemoteRole();
	if (RemoteRole != ROLE_None)
	{
		GetWorld()->AddNetworkActor(this);
	}
}

// The roles arrive as the server sees them, so a client swaps them: Authority and SimulatedProxy
// become SimulatedProxy and Authority. Once the local role is no longer Authority, a repeated call
// changes nothing.
void AActor::ExchangeNetRoles(bool bRemoteOwned)
{
	if (bRemoteOwned && Role == ROLE_Authority)
	{
		SwapRoles();
	}
}

void AActor::SwapRoles()
{
	const TEnumAsByte<ENetRole> Local = Role;
	Role = RemoteRole;
	RemoteRole = Local;
}

// The connection of an actor is found through its owners, so a change of owner also affects the
// actors it owns. The call therefore goes down through Children. Without authority or a server
// driver it stops at once, and the children are not visited.
void AActor::NetOwnerChanged()
{
	UNetDriver* Driver = HasAuthority() ? GetNetDriver() : nullptr;
	if (Driver && Driver->IsServer())
	{
		Driver->ForcePropertyCompare(this);
		for (AActor* Child : Children)
		{
			Child->NetOwnerChanged();
		}
	}
}

void AActor::SetReplicateMovement(bool bInReplicateMovement)
{
	bReplicateMovement = bInReplicateMovement;
	ForcePropertyCompare();
}

bool AActor::HasLocalNetOwner() const
{
	// The chain of owners is followed to its end, and the actor there decides. For an item owned
	// by a pawn that is itself owned by a player controller, the controller is asked. An actor
	// without an owner is its own top.
	const AActor* Top = this;
	while (Top->Owner)
	{
		Top = Top->Owner;
	}
	if (const APawn* Pawn = Cast<APawn>(Top))
	{
		return Pawn->IsLocallyControlled();
	}
	const APlayerController* Controller = Cast<APlayerController>(Top);
	return Controller && Controller->IsLocalController();
}

// Climbs the owners until an override in APawn or APlayerController answers. It gives null without
// authority, or when the chain ends first.
UPlayer* AActor::GetNetOwningPlayer() { return Role == ROLE_Authority && Owner ? Owner->GetNetOwningPlayer() : nullptr; }

UNetConnection* AActor::GetNetConnection() const { return Owner ? Owner->GetNetConnection() : nullptr; }

UPlayer* APawn::GetNetOwningPlayer()
{
	APlayerController* PlayerController = HasAuthority() ? Cast<APlayerController>(Controller) : nullptr;
	return PlayerController ? PlayerController->Player.Get() : Super::GetNetOwningPlayer();
}

UNetConnection* APawn::GetNetConnection() const
{
	// The controller goes before the owner. If there is no controller, or it has no connection,
	// the chain of owners is tried instead.
	return Controller && Controller->GetNetConnection() ? Controller->GetNetConnection() : Super::GetNetConnection();
}

UPlayer* APlayerController::GetNetOwningPlayer() { return Player; }

// The connection is given out only while a player is set, so clearing Player is enough to cut the
// actors owned by this controller off from it.
UNetConnection* APlayerController::GetNetConnection() const { return Player ? NetConnection.Get() : nullptr; }

FString APlayerController::GetPlayerNetworkAddress() { return NetConnection ? NetConnection->LowLevelGetRemoteAddress(true) : FString(); }

void APlayerController::OnNetCleanup(UNetConnection* Connection)
{
	// Player is cleared before the actor is destroyed. DestroyNetworkActorHandled then finds no
	// connection to close, and GetNetConnection already gives null during the destruction.
	Player = nullptr;
	NetConnection = nullptr;
	if (!IsPendingKillPending())
	{
		GetWorld()->DestroyActor(this, true);
	}
}

bool APlayerController::DestroyNetworkActorHandled()
{
	// A player whose controller is destroyed has to leave, so his connection is closed.
	if (UNetConnection* Connection = Cast<UNetConnection>(Player))
	{
		Connection->Close();
		Player = nullptr;
	}
	return false;
}

void APlayerController::OnActorChannelOpen(FInBunch& InBunch, UNetConnection* Connection)
{
	// Reads what OnSerializeNewActor wrote on the other side. Both must handle the same values in
	// the same order, or the rest of the bunch is misread.
	InBunch << NetPlayerIndex;
	if (NetPlayerIndex == 0 && Connection == Connection->Driver->ServerConnection)
	{
		Connection->HandleClientPlayer(this, Connection); // the server only replicates the controller of its own player to a client
	}
}

void APlayerController::OnSerializeNewActor(FOutBunch& OutBunch) { OutBunch << NetPlayerIndex; }

// ---------------------------------------------------------------------------------------------------------------------
// Calls

int32 AActor::GetFunctionCallspace(UFunction* Function, FFrame* Stack)
{
	UNetDriver* Driver = GetNetDriver();
	if (!Driver && !HasAuthority() && Function->HasAnyFunctionFlags(FUNC_NetServer))
	{
		// The world of a client goes on ticking after its connection has been closed. It must not run calls that are meant for the server.
		return FunctionCallspace::Absorbed;
	}
	// Without a driver, and for functions that are static or not networked, the call simply runs
	// on this machine. For the rest, the driver decides by the kind of function and by whether it
	// is a server.
	if (!Driver || Function->HasAnyFunctionFlags(FUNC_Static) || !Function->HasAnyFunctionFlags(FUNC_Net))
	{
		return FunctionCallspace::Local;
	}
	return Driver->GetFunctionCallspace(this, Function);
}

bool AActor::CallRemoteFunction(UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack)
{
	UNetDriver* Driver = GetNetDriver();
	return Driver && Driver->ProcessRemoteFunction(this, Function, Parameters, OutParms, Stack);
}

int32 UActorComponent::GetFunctionCallspace(UFunction* Function, FFrame* Stack)
{
	// A component has no connection of its own, so its owner decides. Without an owner the call
	// runs locally.
	return OwnerPrivate ? OwnerPrivate->GetFunctionCallspace(Function, Stack) : int32(FunctionCallspace::Local);
}

bool UActorComponent::CallRemoteFunction(UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack)
{
	UNetDriver* Driver = OwnerPrivate ? OwnerPrivate->GetNetDriver() : nullptr;
	// The call is sent on behalf of the owner, and the component is passed last to name the object
	// it is meant for.
	return Driver && Driver->ProcessRemoteFunction(OwnerPrivate, Function, Parameters, OutParms, Stack, this);
}

int32 UNetDriver::GetFunctionCallspace(const AActor* Actor, UFunction* Function)
{
	const bool bServer = IsServer();
	if (Function->HasAnyFunctionFlags(FUNC_NetMulticast))
	{
		// The values are flags that can be combined. A multicast on the server runs here and is
		// also sent out; on a client it runs here and goes no further.
		return bServer ? FunctionCallspace::Local | FunctionCallspace::Remote : int32(FunctionCallspace::Local);
	}
	if (Function->HasAnyFunctionFlags(FUNC_NetServer))
	{
		return bServer ? FunctionCallspace::Local : FunctionCallspace::Remote;
	}
	// This is a call to a client. If the owner has no connection, his player is on this machine, or there is none.
	return bServer && Actor->GetNetConnection() ? FunctionCallspace::Remote : FunctionCallspace::Local;
}

ENetMode UNetDriver::GetNetMode() const
{
	if (!IsServer())
	{
		return NM_Client;
	}
	// The mode is worked out at each call instead of being stored, so a dedicated server becomes a
	// listen server as soon as its world has a local player.
	return World && World->GetFirstLocalPlayerFromController() ? NM_ListenServer : NM_DedicatedServer;
}

// ---------------------------------------------------------------------------------------------------------------------
// Relevance

bool AActor::IsRelevancyOwnerFor(const AActor* ReplicatedActor, const AActor* ActorOwner, const AActor* ConnectionActor) const { return ActorOwner == this; }

bool AActor::IsWithinNetRelevancyDistance(const FVector& SrcLocation) const
{
	// Both sides are squared, which saves a square root: a limit of 225000000 stands for 15000
	// units. An actor at exactly that distance is not relevant.
	return FVector::DistSquared(SrcLocation, GetActorLocation()) < NetCullDistanceSquared;
}

bool AActor::IsNetRelevantFor(const AActor* RealViewer, const AActor* ViewTarget, const FVector& SrcLocation) const
{
	// The order of the tests matters. Ownership is tested before bOnlyRelevantToOwner, so that
	// flag cannot hide an actor from its owner, and bAlwaysRelevant overrides both hiding and
	// distance.
	if (bAlwaysRelevant || IsOwnedBy(ViewTarget) || IsOwnedBy(RealViewer) || this == ViewTarget || ViewTarget == Instigator)
	{
		return true;
	}
	if (bNetUseOwnerRelevancy && Owner)
	{
		// The answer of the owner replaces the remaining tests, so the hidden state and the
		// distance of this actor no longer count.
		return Owner->IsNetRelevantFor(RealViewer, ViewTarget, SrcLocation);
	}
	if (bOnlyRelevantToOwner)
	{
		return false;
	}
	if (const AActor* Parent = GetAttachParentActor())
	{
		// An attached actor follows the answer of its parent, so a client does not lose one while
		// it keeps the other over a difference in distance.
		return Parent->IsNetRelevantFor(RealViewer, ViewTarget, SrcLocation);
	}
	// A hidden actor whose root still collides goes on to the distance test, because it can still
	// block movement on a client.
	if (bHidden && (!RootComponent || !RootComponent->IsCollisionEnabled()))
	{
		return false;
	}
	return RootComponent && IsWithinNetRelevancyDistance(SrcLocation);
}

bool APawn::IsNetRelevantFor(const AActor* RealViewer, const AActor* ViewTarget, const FVector& SrcLocation) const
{
	// RealViewer is tested for null first, since a pawn without a controller would otherwise match
	// a missing viewer.
	return (RealViewer && RealViewer == Controller) || Super::IsNetRelevantFor(RealViewer, ViewTarget, SrcLocation);
}

float AActor::GetNetPriority(
	const FVector& ViewPos, const FVector& ViewDir, AActor* Viewer, AActor* ViewTarget, UActorChannel* InChannel, float Time, bool bLowBandwidth)
{
	if (bNetUseOwnerRelevancy && Owner)
	{
		return Owner->GetNetPriority(ViewPos, ViewDir, Viewer, ViewTarget, InChannel, Time, bLowBandwidth);
	}
	if (ViewTarget && (this == ViewTarget || Instigator == ViewTarget))
	{
		Time *= 4.f;
	}
	else if (!bHidden && RootComponent)
	{
		// Actors that are behind the viewer or far away get a lower priority.
		const FVector Direction = GetActorLocation() - ViewPos;
		const double DistanceSquared = Direction.SizeSquared();
		// Only the sign of the product counts, so ViewDir need not have unit length. Behind the
		// viewer the factor is 1 up to 2000 units, 0.4 at 2500 and 0.2 at 3500; in front it drops
		// to 0.4 beyond 3162 units. With a NetPriority of 1 and a Time of 2, an actor 2500 units
		// behind gets 0.8.
		if (FVector::DotProduct(ViewDir, Direction) < 0.0)
		{
			Time *= DistanceSquared > FMath::Square(3000.0) ? 0.2f : DistanceSquared > FMath::Square(2000.0) ? 0.4f : 1.f;
		}
		else if (DistanceSquared > FMath::Square(3162.0))
		{
			Time *= 0.4f;
		}
	}
	return NetPriority * Time;
}

bool AActor::GetNetDormancy(
	const FVector& ViewPos, const FVector& ViewDir, AActor* Viewer, AActor* ViewTarget, UActorChannel* InChannel, float Time, bool bLowBandwidth)
{
	return false;
}

void AActor::TearOff()
{
	if (GetNetMode() == NM_ListenServer || GetNetMode() == NM_DedicatedServer)
	{
		// The flag is set before the update is forced, so that this update can carry it. The
		// client takes over the actor in OnRep_TearOff.
		bTearOff = true;
		if (UNetDriver* Driver = GetNetDriver())
		{
			Driver->NotifyActorTearOff(this);
		}
		ForceNetUpdate();
	}
}

/** Checks that the game thread changes the schedule. This also works without a net driver, so that a test world without clients finds the fault. */
static void CheckNetScheduleAccess(const AActor& Actor)
{
	CheckWorldAccessIf(Actor.GetWorld() != nullptr, TEXT("Changing an actor's dormancy or forcing its update"));
}

void AActor::ForceNetUpdate()
{
	CheckNetScheduleAccess(*this);
	if (UNetDriver* Driver = GetNetDriver())
	{
		Driver->ForceNetUpdate(this);
		// A dormant actor is not considered for sending, so it has to be flushed as well, or the
		// forced update would have no effect.
		if (NetDormancy > DORM_Awake)
		{
			FlushNetDormancy();
		}
	}
}

void AActor::SetNetDormancy(ENetDormancy NewDormancy)
{
	CheckNetScheduleAccess(*this);
	if (GetNetMode() != NM_Client && !IsPendingKillPending() && NetDormancy != NewDormancy)
	{
		// The new state is stored before the driver is told, so the old one has to be kept and
		// passed along.
		const ENetDormancy OldDormancy = NetDormancy;
		NetDormancy = NewDormancy;
		if (UNetDriver* Driver = GetNetDriver())
		{
			Driver->NotifyActorDormancyChange(this, OldDormancy);
		}
	}
}

void AActor::FlushNetDormancy()
{
	CheckNetScheduleAccess(*this);
	// The values of the enum are ordered: DORM_Never and DORM_Awake come first, and the dormant
	// states lie above them. An actor that is not dormant therefore has nothing to flush.
	if (GetNetMode() == NM_Client || NetDormancy <= DORM_Awake || IsPendingKillPending())
	{
		return;
	}
	// This must be read before NetDormancy is changed below, or the driver would be told that the
	// actor had not been dormant from the start.
	const bool bWasInitial = NetDormancy == DORM_Initial;
	if (bWasInitial)
	{
		NetDormancy = DORM_DormantAll; // its changes are sent once, and then it is dormant like any other actor
	}
	if (bReplicates)
	{
		if (UNetDriver* Driver = GetNetDriver())
		{
			Driver->FlushActorDormancy(this, bWasInitial);
		}
	}
}

void AActor::ForcePropertyCompare()
{
	CheckNetScheduleAccess(*this);
	if (UNetDriver* Driver = GetNetDriver())
	{
		Driver->ForcePropertyCompare(this);
	}
}

bool AActor::IsNameStableForNetworking() const
{
	return bNetStartup || HasAnyFlags(EObjectFlags(RF_ClassDefaultObject | RF_ArchetypeObject)) || bForceNetAddressable || Super::IsNameStableForNetworking();
}

// ---------------------------------------------------------------------------------------------------------------------
// Replicated state

bool AActor::ReplicateSubobjects(UActorChannel* Channel, FOutBunch* Bunch, FReplicationFlags* RepFlags) { return false; }

void AActor::AddReplicatedSubObject(UObject* SubObject, ELifetimeCondition NetCondition)
{
	// An object that is already listed keeps its first entry. A second call with another
	// NetCondition does not change the condition; the object has to be removed first.
	if (SubObject && !ReplicatedSubObjects.ContainsByPredicate([SubObject](const FReplicatedSubObject& Each) { return Each.Object == SubObject; }))
	{
		ReplicatedSubObjects.Add({ SubObject, NetCondition });
		if (HasAuthority() && GetNetDriver())
		{
			GetNetDriver()->ForceNetUpdate(this);
		}
	}
}

void AActor::RemoveReplicatedSubObject(UObject* SubObject)
{
	// Clients keep their copies of the subobject until that of the server is destroyed.
	ReplicatedSubObjects.RemoveAll([SubObject](const FReplicatedSubObject& Each) { return Each.Object == SubObject; });
}

void AActor::ForgetGoneSubObjects()
{
	ReplicatedSubObjects.RemoveAll([](const FReplicatedSubObject& Each) { return !Each.Object.IsValid(); });
}

// The movement is gathered just before the properties are compared, so the values sent are
// current.
void AActor::PreReplication(IRepChangedPropertyTracker& ChangedPropertyTracker) { GatherCurrentMovement(); }

void AActor::GetReplicatedCustomConditionState(FCustomPropertyConditionState& OutActiveState) const {}

void AActor::PreNetReceive() {}

void AActor::PostNetReceive() {}

void AActor::PostNetInit()
{
	DeferredBeginPlay(); // the initial values of the actor have arrived
}

void AActor::GatherCurrentMovement()
{
	const USceneComponent* Parent = RootComponent ? RootComponent->GetAttachParent() : nullptr;
	FRepAttachment Attachment;
	// If there is no parent, Attachment keeps its default values. An empty AttachParent is what
	// makes a client detach in OnRep_AttachmentReplication.
	if (Parent && Parent->GetOwner())
	{
		Attachment.AttachParent = Parent->GetOwner();
		Attachment.AttachComponent = const_cast<USceneComponent*>(Parent);
		Attachment.AttachSocket = RootComponent->GetAttachSocketName();
		Attachment.LocationOffset = RootComponent->GetRelativeLocation();
		Attachment.RotationOffset = RootComponent->GetRelativeRotation();
		Attachment.RelativeScale3D = RootComponent->GetRelativeScale3D();
	}
	// The property is marked only when something differs, which keeps an actor that stays attached
	// in the same way from being compared and sent again.
	if (Attachment != AttachmentReplication)
	{
		AttachmentReplication = Attachment;
		MARK_PROPERTY_DIRTY_FROM_NAME(AActor, AttachmentReplication, this);
	}
	// An attached actor is placed by its parent and the offsets above, so its world movement is
	// not gathered.
	if (bReplicateMovement && !Attachment.AttachParent)
	{
		// Starting from a copy means that fields not set here compare as equal, and only a real
		// change marks the property below.
		FRepMovement Movement = ReplicatedMovement;
		Movement.Location = GetActorLocation();
		Movement.Rotation = GetActorRotation();
		// Body is set only while the root simulates physics. It then supplies the velocity and the
		// sleep state, and it switches on bRepPhysics, which also makes an autonomous client
		// follow the server.
		const UPrimitiveComponent* Body = RootComponent && RootComponent->IsSimulatingPhysics() ? Cast<UPrimitiveComponent>(RootComponent) : nullptr;
		Movement.LinearVelocity = Body ? Body->GetPhysicsLinearVelocity() : GetVelocity(); // A pawn would name the velocity of its movement component.
		Movement.AngularVelocity = FVector::ZeroVector;
		Movement.bRepPhysics = Body != nullptr;
		Movement.bSimulatedPhysicSleep = Body && !Body->RigidBodyIsAwake();
		if (Movement != ReplicatedMovement)
		{
			SetReplicatedMovement(Movement);
		}
	}
}

FRepMovement& AActor::GetReplicatedMovement_Mutable()
{
	// The mark is set before the caller writes anything, so merely asking for this reference
	// counts as a change. Use the constant access for reading.
	MARK_PROPERTY_DIRTY_FROM_NAME(AActor, ReplicatedMovement, this);
	return ReplicatedMovement;
}

void AActor::SetReplicatedMovement(const FRepMovement& InReplicatedMovement) { GetReplicatedMovement_Mutable() = InReplicatedMovement; }

void AActor::OnRep_ReplicateMovement() {}

void AActor::OnRep_ReplicatedMovement()
{
	// A client moves the pawn of its own player itself, unless the physics do.
	const bool bFollowsServer = Role == ROLE_SimulatedProxy || ReplicatedMovement.bRepPhysics;
	// An attached root is placed by its parent, so world movement is ignored until it is free.
	// OnRep_AttachmentReplication calls this method again after detaching, to catch up with the
	// last values received.
	if (bReplicateMovement && RootComponent && !RootComponent->GetAttachParent() && bFollowsServer)
	{
		PostNetReceiveVelocity(ReplicatedMovement.LinearVelocity);
		PostNetReceiveLocationAndRotation();
	}
}

void AActor::PostNetReceiveLocationAndRotation() { SetActorLocationAndRotation(ReplicatedMovement.Location, ReplicatedMovement.Rotation); }

void APawn::PostNetReceiveLocationAndRotation()
{
	if (GetLocalRole() == ROLE_SimulatedProxy || GetReplicatedMovement().bRepPhysics)
	{
		Super::PostNetReceiveLocationAndRotation(); // a client moves the character of its own player itself
	}
}

void AActor::OnRep_AttachmentReplication()
{
	if (!RootComponent)
	{
		return;
	}
	if (AActor* Parent = AttachmentReplication.AttachParent)
	{
		// If the component cannot be resolved on this client, the root of the parent actor is used
		// instead.
		USceneComponent* Component = AttachmentReplication.AttachComponent ? AttachmentReplication.AttachComponent.Get() : Parent->GetRootComponent();
		if (Component && RootComponent->AttachToComponent(Component, FAttachmentTransformRules::KeepRelativeTransform, AttachmentReplication.AttachSocket))
		{
			// Attaching with KeepRelativeTransform retains the old relative values, which do not
			// belong to the new parent. The replicated offsets must therefore be set after the
			// attachment.
			RootComponent->SetRelativeTransform(
				FTransform(AttachmentReplication.RotationOffset, AttachmentReplication.LocationOffset, AttachmentReplication.RelativeScale3D));
		}
	}
	else
	{
		DetachFromActor(FDetachmentTransformRules::KeepWorldTransform);
		if (bReplicateMovement)
		{
			OnRep_ReplicatedMovement();
		}
	}
}

void AActor::OnRep_TearOff()
{
	// From here on the client runs the actor by itself: HasAuthority becomes true, and there is no
	// remote side left. TornOff comes last, so that code in it already sees the new roles.
	if (bTearOff && GetNetMode() == NM_Client)
	{
		Role = ROLE_Authority;
		RemoteRole = ROLE_None;
		TornOff();
	}
}

void AActor::OnRep_Hidden() { MarkComponentsRenderStateDirty(); }

void AActor::OnRep_Owner() { JoinOwner(); }

// ---------------------------------------------------------------------------------------------------------------------
// Components

ENetRole UActorComponent::GetOwnerRole() const { return OwnerPrivate ? OwnerPrivate->GetLocalRole() : ROLE_None; }

ENetMode UActorComponent::GetNetMode() const
{
	const UWorld* World = GetWorld();
	return World ? World->GetNetMode() : NM_Standalone;
}

void UActorComponent::SetIsReplicated(bool ShouldReplicate) { bReplicates = ShouldReplicate; }

bool UActorComponent::IsNameStableForNetworking() const
{
	// A default subobject or a component from the construction script gets the same name on both
	// sides, so a reference can be sent by name. Others need bNetAddressable, which requires that
	// their names match as well.
	return bNetAddressable || IsDefaultSubobject() || CreationMethod == EComponentCreationMethod::SimpleConstructionScript;
}

bool UActorComponent::IsSupportedForNetworking() const { return bReplicates || IsNameStableForNetworking(); }

bool UActorComponent::ReplicateSubobjects(UActorChannel* Channel, FOutBunch* Bunch, FReplicationFlags* RepFlags) { return false; }

void UActorComponent::AddReplicatedSubObject(UObject* SubObject, ELifetimeCondition NetCondition)
{
	// The component keeps no list of its own: its subobjects go into that of the owner, together
	// with those of other components. Without an owner the call is dropped and not made up for
	// later.
	if (OwnerPrivate)
	{
		OwnerPrivate->AddReplicatedSubObject(SubObject, NetCondition);
	}
}

void UActorComponent::RemoveReplicatedSubObject(UObject* SubObject)
{
	if (OwnerPrivate)
	{
		OwnerPrivate->RemoveReplicatedSubObject(SubObject);
	}
}

// Replication has already written bIsActive, so only the tick is brought into line. Activate and
// Deactivate are not called, and whatever an override of them does is not run here.
void UActorComponent::OnRep_IsActive() { SetComponentTickEnabled(bIsActive); }
