#include "Engine/ActorChannel.h"

#include "Components/ActorComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/Level.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "Engine/ReplicationDriver.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "CallAllowance.h"
#include "RemoteCall.h"
#include "NetPrivate.h"

UActorChannel::UActorChannel(UNetConnection* InConnection, int32 InChIndex, bool bInOpenedLocally)
	: UChannel(InConnection, InChIndex, bInOpenedLocally)
	, FirstPacket(InConnection->InPacket)
{}

UActorChannel::~UActorChannel() = default;

void UActorChannel::SetChannelActor(AActor* InActor)
{
	Actor = InActor;
	ActorKey = InActor;
	Connection->ActorChannels.Add(InActor, this);
	Connection->Driver->NotifyChannel(InActor, Connection, this);
	if (Connection->ReplicationConnectionDriver)
	{
		Connection->ReplicationConnectionDriver->NotifyActorChannelAdded(InActor, this);
	}
}

void UActorChannel::AddReferencedObjects(FReferenceCollector& Collector) { Collector.AddReferencedObjects(CreatedParts); }

FObjectReplicator* UActorChannel::FindReplicator(const UObject* Object) const
{
	// Some actors have thousands of subobjects, which mostly replicate in the same order. So the search begins where the last one has ended.
	for (int32 Count = Replicators.Num(); Count > 0; --Count, ++NextReplicator)
	{
		NextReplicator = NextReplicator < Replicators.Num() ? NextReplicator : 0;
		if (Replicators[NextReplicator]->Object.Get(true) == Object)
		{
			return Replicators[NextReplicator++].Get();
		}
	}
	return nullptr;
}

FObjectReplicator& UActorChannel::FindOrAddReplicator(UObject* Object)
{
	if (FObjectReplicator* Known = FindReplicator(Object))
	{
		return *Known;
	}
	return *Replicators.Add_GetRef(MakeUnique<FObjectReplicator>(Object, this));
}

// ---------------------------------------------------------------------------------------------------------------------
// Blocks

void UActorChannel::BeginBlock(FOutBunch& Bunch, EBlock Kind, const UObject* Object)
{
	Bunch.WriteIntWrapped(uint32(Kind), uint32(EBlock::MAX));
	const bool bIsActor = Object == Actor.Get(true);
	Bunch.WriteBit(bIsActor);
	if (!bIsActor)
	{
		UObject* Part = const_cast<UObject*>(Object);
		Bunch.PackageMap->SerializeObject(Bunch, UObject::StaticClass(), Part);
	}
}

void UActorChannel::EndBlock(FOutBunch& Bunch, FNetBitWriter& Payload)
{
	uint32 NumBits = uint32(Payload.GetNumBits());
	Bunch.SerializeIntPacked(NumBits);
	if (NumBits > 0)
	{
		Bunch.SerializeBits(Payload.GetData(), NumBits);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Server: values

FReplicationFlags UActorChannel::MakeFlags() const
{
	const AActor* Target = Actor.Get();
	FReplicationFlags Flags;
	Flags.bNetOwner = Target->GetNetConnection() == Connection;
	Flags.bNetInitial = !bHasOpened;
	Flags.bNetSimulated = !(Flags.bNetOwner && Target->GetRemoteRole() == ROLE_AutonomousProxy);
	Flags.bRepPhysics = Target->GetReplicatedMovement().bRepPhysics;
	return Flags;
}

bool UActorChannel::IsInSync() const
{
	if (!bHasOpened || NumOutRec > 0 || SentUpdates.Num() > 0)
	{
		return false;
	}
	for (const TUniquePtr<FObjectReplicator>& Replicator : Replicators)
	{
		if (!Replicator->Object.IsValid() || (Replicator->Shared && Replicator->HasChanges()))
		{
			return false;
		}
	}
	return true;
}

bool UActorChannel::Knows(const UObject* Object) const
{
	const FObjectReplicator* Replicator = FindReplicator(Object);
	return (Replicator && Replicator->bIsKnown) || Object->IsNameStableForNetworking();
}

int64 UActorChannel::ReplicateActor()
{
	if (!Actor.IsValid() || Closing)
	{
		return 0;
	}
	FOutBunch Bunch(this);
	Bunch.bOpen = !bHasOpened;
	bBunchMustArrive = Bunch.bOpen || bIsLastUpdate;
	bHasLostUpdate = false;
	PendingUpdates.Reset();
	const bool bWrote = WriteChanges(Bunch);
	LastUpdateTime = Connection->Driver->GetElapsedTime();
	if (!bWrote && !Bunch.bOpen)
	{
		Connection->GetPackageMap()->TakeReferenced();
		return 0;
	}

	Bunch.bReliable = bBunchMustArrive;
	Bunch.After = GetLastSent(); // No older value may arrive after a newer one, and no reliable call after the changes that have followed it.
	if (!SendBunch(Bunch))
	{
		if (Bunch.bOpen)
		{
			// The client still knows nothing of the actor, so the next attempt begins from nothing too.
			Replicators.Reset();
			SentRole = 0;
		}
		for (const FSentUpdate& Update : PendingUpdates)
		{
			if (FObjectReplicator* Replicator = FindReplicator(Update.Object))
			{
				Replicator->Rewind(Update.VersionBefore);
			}
		}
		return Bunch.GetNumBits();
	}
	bHasOpened = true;
	LastMustArrive = bBunchMustArrive ? GetLastSent() : LastMustArrive;
	if (Bunch.bReliable)
	{
		const bool bHasArrived = GetFirstUnacked() > AwaitedUpdate;
		LastReliableUpdate = GetLastSent();
		AwaitedUpdate = bHasArrived ? LastReliableUpdate : AwaitedUpdate;
		NumSinceAwaited = bHasArrived ? 0 : NumSinceAwaited + 1;
	}
	else
	{
		for (FSentUpdate& Update : PendingUpdates)
		{
			Update.PacketId = int32(Connection->NextOutPacket);
			SentUpdates.Add(Update);
		}
		// Changes have had their turn on the line. Unreliable calls do not count, because the server answers each move of a player with one.
		Connection->bHasSentQueued = false;
	}
	return Bunch.GetNumBits();
}

bool UActorChannel::WriteChanges(FOutBunch& Bunch)
{
	AActor* Target = Actor.Get();
	FReplicationFlags Flags = MakeFlags();
	if (Bunch.bOpen)
	{
		WriteNewActor(Bunch);
	}
	bool bWrote = WriteObject(Bunch, Target, Flags);
	for (const TObjectPtr<UActorComponent>& Component : Target->GetComponents())
	{
		if (Component->GetIsReplicated() && Component->GetComponentClassCanReplicate())
		{
			bWrote |= WriteObject(Bunch, Component, Flags);
			bWrote |= Component->ReplicateSubobjects(this, &Bunch, &Flags);
		}
	}
	for (const FReplicatedSubObject& Entry : Target->GetReplicatedSubObjects())
	{
		UObject* Part = Entry.Object.Get();
		if (Part && (Flags.GetConditions() >> Entry.Condition & 1))
		{
			bWrote |= WriteObject(Bunch, Part, Flags);
		}
	}
	bWrote |= Target->ReplicateSubobjects(this, &Bunch, &Flags);
	bWrote |= WriteRemovedParts(Bunch);
	return bWrote;
}

void UActorChannel::WriteNewActor(FOutBunch& Bunch)
{
	AActor* Target = Actor.Get();
	UObject* Object = Target;
	UObject* Class = Target->GetClass();
	UObject* Level = Target->GetLevel();
	Bunch << Object << Class << Level;

	// Location, rotation and scale are only written if they differ from the defaults, and in single precision if that loses nothing.
	const FTransform& Place = Target->GetActorTransform();
	const FVector Location = Place.GetLocation();
	const FRotator Rotation = Place.Rotator();
	const FVector Scale = Place.GetScale3D();
	const auto WriteValues = [&Bunch](const double(&Values)[3], double Default)
	{
		const bool bIsSet = Values[0] != Default || Values[1] != Default || Values[2] != Default;
		Bunch.WriteBit(bIsSet);
		for (double Value : Values)
		{
			if (bIsSet)
			{
				float Short = float(Value);
				Bunch.WriteBit(double(Short) == Value);
				double(Short) == Value ? Bunch << Short : Bunch << Value;
			}
		}
	};
	WriteValues({ Location.X, Location.Y, Location.Z }, 0.0);
	WriteValues({ Rotation.Pitch, Rotation.Yaw, Rotation.Roll }, 0.0);
	WriteValues({ Scale.X, Scale.Y, Scale.Z }, 1.0);
	Target->OnSerializeNewActor(Bunch);
}

bool UActorChannel::WriteObject(FOutBunch& Bunch, UObject* Object, const FReplicationFlags& InFlags)
{
	if (!IsValid(Object) || (Object != Actor.Get() && !Object->IsSupportedForNetworking()))
	{
		return false;
	}
	FObjectReplicator& Replicator = FindOrAddReplicator(Object);
	if (!Replicator.Guid.IsValid())
	{
		return false;
	}
	if (!Replicator.Shared)
	{
		Replicator.Shared = Connection->Driver->FindOrAddReplicatedObject(Object, Actor.Get());
	}
	Replicator.Shared->Update(Connection->Driver->ReplicationFrame, true, !Replicator.bIsKnown);

	FReplicationFlags Flags = InFlags;
	Flags.bNetInitial = !Replicator.bIsKnown;
	const bool bIsActor = Object == Actor.Get();
	const uint8 Role = Flags.bNetSimulated ? ROLE_SimulatedProxy : ROLE_AutonomousProxy;
	const bool bTellsRole = bIsActor && Role != SentRole;
	const bool bTellsClass = !bIsActor && !Replicator.bIsKnown && Replicator.Guid.IsDynamic();
	if (!bTellsRole && !bTellsClass && Replicator.bIsKnown && !Replicator.HasChanges() && !Replicator.ConditionsDiffer(Flags))
	{
		return false;
	}

	const uint32 VersionBefore = Replicator.ConditionsDiffer(Flags) ? 0 : Replicator.GetSentVersion();
	FNetBitWriter Payload(Bunch.PackageMap, 1024);
	if (bIsActor)
	{
		Payload.WriteBit(bTellsRole);
		if (bTellsRole)
		{
			Payload.WriteBit(Role == ROLE_AutonomousProxy);
			SentRole = Role;
			bBunchMustArrive = true;
		}
	}
	const bool bHasValues = Replicator.Write(Payload, Flags, bBunchMustArrive);
	bBunchMustArrive |= bHasValues && !Replicator.bIsKnown; // initial values are not sent again, so they must arrive
	if (!bHasValues && !bTellsRole && !bTellsClass)
	{
		Replicator.bIsKnown = true;
		return false;
	}
	PendingUpdates.Add({ INDEX_NONE, Object, VersionBefore });

	BeginBlock(Bunch, EBlock::Values, Object);
	if (!bIsActor)
	{
		// The client creates the subobjects that only the server has created.
		Bunch.WriteBit(bTellsClass);
		if (bTellsClass)
		{
			UObject* Class = Object->GetClass();
			UObject* Outer = Object->GetOuter();
			Bunch << Class << Outer;
			bBunchMustArrive = true;
		}
	}
	EndBlock(Bunch, Payload);
	Replicator.bIsKnown = true;
	return true;
}

bool UActorChannel::ReplicateSubobject(UObject* Obj, FOutBunch& Bunch, FReplicationFlags RepFlags)
{
	FNetworkObjectInfo* Info = Connection->Driver->FindNetworkObjectInfo(Actor.Get());
	if (Info && !Info->bHasUnregisteredParts)
	{
		Info->bHasUnregisteredParts = true; // from now on, the actor must be asked for its subobjects too
		Connection->Driver->ForceNetUpdate(Actor.Get());
	}
	return WriteObject(Bunch, Obj, RepFlags);
}

bool UActorChannel::WriteRemovedParts(FOutBunch& Bunch)
{
	bool bWrote = false;
	for (int32 Index = Replicators.Num() - 1; Index > 0; --Index)
	{
		FObjectReplicator& Replicator = *Replicators[Index];
		if (Replicator.Object.IsValid())
		{
			continue;
		}
		if (Replicator.bIsKnown && Replicator.Guid.IsValid())
		{
			Bunch.WriteIntWrapped(uint32(EBlock::Removed), uint32(EBlock::MAX));
			Bunch.WriteBit(0);
			Bunch << Replicator.Guid;
			FNetBitWriter Nothing(Bunch.PackageMap, 0);
			EndBlock(Bunch, Nothing);
			bWrote = bBunchMustArrive = true;
		}
		Replicators.RemoveAt(Index);
	}
	return bWrote;
}

void UActorChannel::ReceivedAck(int32 PacketId)
{
	SentUpdates.RemoveAll([PacketId](const FSentUpdate& Update) { return Update.PacketId == PacketId; });
}

void UActorChannel::ReceivedNak(int32 PacketId)
{
	bool bLost = false;
	for (const FSentUpdate& Update : SentUpdates)
	{
		FObjectReplicator* Replicator = Update.PacketId == PacketId ? FindReplicator(Update.Object) : nullptr;
		if (Replicator)
		{
			Replicator->Rewind(Update.VersionBefore);
			bLost = true;
		}
	}
	ReceivedAck(PacketId);
	if (bLost)
	{
		bHasLostUpdate = true;
		Connection->Driver->QueueChannel(this);
	}
}

void UActorChannel::TearOff()
{
	// The last values must arrive, and the actor may change later. All values that could still be lost are therefore sent again, together with them.
	for (const FSentUpdate& Update : SentUpdates)
	{
		if (FObjectReplicator* Replicator = FindReplicator(Update.Object))
		{
			Replicator->Rewind(Update.VersionBefore);
		}
	}
	SentUpdates.Reset();
	bIsLastUpdate = true;
	ReplicateActor();
	Close(EChannelCloseReason::TearOff);
}

void UActorChannel::Close(EChannelCloseReason Reason)
{
	if (!Closing && Actor.Get(true))
	{
		Connection->ActorChannels.Remove(ActorKey);
		Connection->ClosingActors.Add(ActorKey, this);
		Connection->Driver->NotifyChannel(ActorKey, Connection, nullptr);
		if (AActor* Target = Actor.Get())
		{
			Target->NotifyActorChannelClosedForNetConnection(Connection); // must happen before the actor gets a new channel
		}
	}
	UChannel::Close(Reason);
}

void UActorChannel::CleanUp(EChannelCloseReason Reason)
{
	AActor* Target = Actor.Get(true);
	if (Connection->ClosingActors.FindRef(ActorKey) == this)
	{
		Connection->ClosingActors.Remove(ActorKey);
	}
	if (UActorChannel** Own = Connection->ActorChannels.Find(ActorKey); Own && *Own == this)
	{
		Connection->ActorChannels.Remove(ActorKey);
		Connection->Driver->NotifyChannel(ActorKey, Connection, nullptr);
	}
	if (Connection->ReplicationConnectionDriver && ActorKey)
	{
		Connection->ReplicationConnectionDriver->NotifyActorChannelRemoved(const_cast<AActor*>(ActorKey));
	}
	if (!Connection->Driver->IsServer())
	{
		Connection->Driver->NotifyLost();
	}
	if (!IsValid(Target))
	{
		RemoveParts(Reason);
		return;
	}
	if (!Closing)
	{
		Target->NotifyActorChannelClosedForNetConnection(Connection);
	}
	if (OpenedLocally || Reason == EChannelCloseReason::ConnectionClosed)
	{
		return;
	}

	// A client destroys the actor, unless it is torn off or the client has it from its own map. An actor that this channel has spawned goes even
	// if its name is stable, as after a load: without a channel, the client would never learn that the server has destroyed it.
	if (Reason == EChannelCloseReason::TearOff)
	{
		if (!Target->bTearOff && !Target->bNetTemporary)
		{
			Target->bTearOff = true;
			Target->OnRep_TearOff();
		}
	}
	else if (Reason == EChannelCloseReason::Destroyed || bSpawned || !Target->IsNameStableForNetworking())
	{
		Target->PreDestroyFromReplication();
		Target->Destroy(true);
		RemoveParts(Reason);
	}
}

void UActorChannel::RemoveParts(EChannelCloseReason Reason)
{
	const AActor* Target = Actor.Get(true);
	if (Target && !Connection->Driver->IsServer())
	{
		const bool bMayReturn = Reason != EChannelCloseReason::Destroyed || Target->IsNameStableForNetworking();
		Connection->Driver->GuidCache->RemoveSubobjectsOf(Target, bMayReturn);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Client: values

/** Reads the place, the rotation and the scale of a new actor. What the server has left out is that of the origin. */
static FTransform ReadSpawnTransform(FInBunch& Bunch)
{
	double Values[3][3] = { { 0, 0, 0 }, { 0, 0, 0 }, { 1, 1, 1 } };
	for (double(&Group)[3] : Values)
	{
		const bool bIsSet = Bunch.ReadBit() != 0;
		for (double& Value : Group)
		{
			if (bIsSet && Bunch.ReadBit())
			{
				float Short = 0.f;
				Bunch << Short;
				Value = Short;
			}
			else if (bIsSet)
			{
				Bunch << Value;
			}
		}
	}
	return FTransform(FRotator(Values[1][0], Values[1][1], Values[1][2]), FVector(Values[0][0], Values[0][1], Values[0][2]),
		FVector(Values[2][0], Values[2][1], Values[2][2]));
}

/** Spawns the client's copy of an actor. Returns null if the client lacks its class or its level. */
static AActor* SpawnCopy(UWorld& World, FNetGUIDCache& GuidCache, FNetworkGUID Guid, UClass* Class, ULevel* Level, const FTransform& Transform)
{
	if (!Class || !Class->IsChildOf(AActor::StaticClass()))
	{
		UE_LOG(LogNet, Warning, TEXT("An actor of the server cannot be created, because its class is missing"));
		return nullptr;
	}
	if (!Level)
	{
		// The server has not yet heard that the level has left this machine. When it returns, the server sends the actor again.
		UE_LOG(LogNet, Log, TEXT("An actor of the server cannot be created, because its level is missing"));
		return nullptr;
	}
	FActorSpawnParameters Params;
	Params.OverrideLevel = Level;
	Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	Params.bNoFail = true;
	Params.bRemoteOwned = true;
	Params.NameMode = FActorSpawnParameters::ESpawnActorNameMode::Requested;
	if (const FNetObjectPath* Path = Guid.IsStatic() ? GuidCache.FindPath(Guid) : nullptr)
	{
		Params.Name = Path->Name;
	}
	Params.CustomPreSpawnInitalization = [&GuidCache, Guid](AActor* New)
	{
		New->bDeferBeginPlay = true; // play begins when the initial values have arrived
		New->bForceNetAddressable = Guid.IsStatic();
		GuidCache.RegisterObject(Guid, New);
	};
	return World.SpawnActorAbsolute(Class, Transform, Params);
}

bool UActorChannel::ReadNewActor(FInBunch& Bunch)
{
	FNetworkGUID Guid;
	UObject* Object = nullptr;
	UObject* Class = nullptr;
	UObject* Level = nullptr;
	Bunch.PackageMap->SerializeObject(Bunch, AActor::StaticClass(), Object, &Guid);
	Bunch.PackageMap->SerializeObject(Bunch, UClass::StaticClass(), Class);
	Bunch.PackageMap->SerializeObject(Bunch, ULevel::StaticClass(), Level);
	const FTransform Transform = ReadSpawnTransform(Bunch);
	if (Bunch.IsError())
	{
		return false;
	}

	UWorld* World = Connection->GetWorld();
	FNetGUIDCache& GuidCache = *Connection->Driver->GuidCache;
	AActor* Target = static_cast<AActor*>(Object);
	if (UActorChannel* const Other = Connection->FindActorChannelRef(Target); Other && Other->GetActor() == Target)
	{
		// The server has closed one of the two channels, but the messages about that still wait here for lost paths.
		if (Other->FirstPacket > FirstPacket)
		{
			return false;
		}
		// The subobjects that the earlier channel has created must go before this one creates them again.
		Connection->DeleteChannel(Other, EChannelCloseReason::Relevancy);
	}
	if (IsValid(Target) && Target->GetWorld() == World && (!Class || Target->GetClass() == Class))
	{
		Target->ExchangeNetRoles(true); // both sides have created the actor, and the server's values count
	}
	else
	{
		Target = SpawnCopy(*World, GuidCache, Guid, static_cast<UClass*>(Class), static_cast<ULevel*>(Level), Transform);
		if (!Target)
		{
			return false;
		}
		bSpawned = true;
	}
	GuidCache.RegisterObject(Guid, Target);
	SetChannelActor(Target);
	Target->OnActorChannelOpen(Bunch, Connection);
	return true;
}

UObject* UActorChannel::ReadPart(FInBunch& Bunch, EBlock Kind)
{
	FNetworkGUID Guid;
	UObject* Object = nullptr;
	Bunch.PackageMap->SerializeObject(Bunch, UObject::StaticClass(), Object, &Guid);
	if (Kind == EBlock::Values && Bunch.ReadBit())
	{
		UObject* Class = nullptr;
		UObject* Outer = nullptr;
		Bunch.PackageMap->SerializeObject(Bunch, UClass::StaticClass(), Class);
		Bunch << Outer;
		if (!Object && Class && !Bunch.IsError() && !Connection->Driver->IsServer())
		{
			UClass* PartClass = static_cast<UClass*>(Class);
			if (PartClass->HasAnyClassFlags(CLASS_Abstract))
			{
				return nullptr;
			}
			AActor* Target = Actor.Get();
			Object = NewObject<UObject>(Outer && Outer->IsIn(Target) ? Outer : Target, PartClass);
			CreatedParts.Add(Object);
			Connection->Driver->GuidCache->RegisterObject(Guid, Object);
			NewParts.Add(Object);
		}
	}
	// A client may only name subobjects of this actor, whatever their outer is.
	return Object && (Object->IsIn(Actor.Get()) || FindReplicator(Object)) ? Object : nullptr;
}

void UActorChannel::RemovePart(UObject* Part)
{
	Replicators.RemoveAll([Part](const TUniquePtr<FObjectReplicator>& Replicator) { return Replicator->Object.Get(true) == Part; });
	CreatedParts.Remove(Part);
	Actor->OnSubobjectDestroyFromReplication(Part);
	Part->PreDestroyFromReplication();
	if (UActorComponent* Component = Cast<UActorComponent>(Part))
	{
		Component->DestroyComponent();
	}
	else
	{
		Part->MarkAsGarbage();
	}
}

void UActorChannel::ReceivedBunch(FInBunch& Bunch)
{
	if (Bunch.bOpen && (ActorKey || !Connection->GetWorld()))
	{
		Bunch.SetError(); // the channel already has an actor, or there is no world for one
		return;
	}
	if (Bunch.bOpen && !ReadNewActor(Bunch))
	{
		Broken = true;
		return;
	}
	if (!Actor.IsValid())
	{
		return; // the actor was destroyed here, and the other end does not know that yet
	}

	FReplicatorList Changed;
	NewParts.Reset();
	while (Bunch.GetBitsLeft() > 0 && Actor.IsValid())
	{
		if (!ReadBlock(Bunch, Changed))
		{
			return;
		}
	}
	if (!Actor.IsValid())
	{
		return;
	}

	for (UObject* Part : NewParts)
	{
		if (UActorComponent* Component = Cast<UActorComponent>(Part))
		{
			Component->SetIsReplicated(true);
			Component->RegisterComponent();
		}
		Actor->OnSubobjectCreatedFromReplication(Part);
	}
	for (FObjectReplicator* Replicator : Changed)
	{
		if (Replicators.ContainsByPredicate([Replicator](const TUniquePtr<FObjectReplicator>& Each) { return Each.Get() == Replicator; }))
		{
			Replicator->CallNotifies();
			if (Replicator->IsWaiting())
			{
				Connection->Driver->NotifyWaiting(this);
			}
		}
	}
	if (Bunch.bOpen && bSpawned && Actor.IsValid())
	{
		Actor->PostNetInit();
	}
}

bool UActorChannel::ReadBlock(FInBunch& Bunch, FReplicatorList& OutChanged)
{
	const EBlock Kind = EBlock(Bunch.ReadInt(uint32(EBlock::MAX)));
	const bool bIsActor = Bunch.ReadBit() != 0;
	if (Kind != EBlock::Call && Connection->Driver->IsServer())
	{
		Bunch.SetError(); // clients only send calls
		return false;
	}
	UObject* Object = bIsActor ? Actor.Get() : ReadPart(Bunch, Kind);
	uint32 NumBits = 0;
	Bunch.SerializeIntPacked(NumBits);
	// A client sends each call in a message of its own, so that the server can let the next one wait.
	if (Bunch.IsError() || NumBits > Bunch.GetBitsLeft() || (Connection->Driver->IsServer() && NumBits < Bunch.GetBitsLeft()))
	{
		Bunch.SetError();
		return false;
	}
	FNetBitReader Payload(Bunch.PackageMap);
	Payload.SetData(Bunch, NumBits);
	if (!Object)
	{
		return true;
	}
	if (Kind == EBlock::Call)
	{
		ReadCall(Payload, Object);
		if (Connection->GetConnectionState() == USOCK_Closed)
		{
			return false;
		}
	}
	else if (Kind == EBlock::Removed)
	{
		RemovePart(Object);
	}
	else
	{
		if (bIsActor && Payload.ReadBit())
		{
			const ENetRole Role = Payload.ReadBit() ? ROLE_AutonomousProxy : ROLE_SimulatedProxy;
			Actor->SetRole(Role);
			Actor->PostNetReceiveRole();
		}
		FObjectReplicator& Replicator = FindOrAddReplicator(Object);
		Replicator.Read(Payload);
		OutChanged.AddUnique(&Replicator);
	}
	if (Payload.IsError())
	{
		UE_LOG(LogNet, Warning, TEXT("The data received for %s cannot be read"), *Object->GetFullName());
		Bunch.SetError();
		return false;
	}
	return true;
}

bool UActorChannel::IsWaiting() const
{
	return Replicators.ContainsByPredicate([](const TUniquePtr<FObjectReplicator>& Replicator) { return Replicator->IsWaiting(); });
}

void UActorChannel::ReadArrived()
{
	for (int32 Index = 0; Index < Replicators.Num(); ++Index)
	{
		if (Replicators[Index]->IsWaiting() && Replicators[Index]->ReadArrived())
		{
			Replicators[Index]->CallNotifies();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Calls

bool UActorChannel::SendCall(UObject* Target, UFunction* Function, void* Parms)
{
	FOutBunch Bunch(this);
	Bunch.bReliable = Function->HasAnyFunctionFlags(FUNC_NetReliable);
	Bunch.After = LastMustArrive; // A call must not arrive before the object that it is for.
	FNetBitWriter Payload(Bunch.PackageMap, 1024);
	Payload.ArMaxSerializeSize = Connection->Driver->IsServer() ? 0 : NetLimits::MaxClientTextBytes;
	if (!NetCalls::Write(Payload, Target, Function, Parms))
	{
		UE_LOG(LogNet, Error, TEXT("The arguments of %s cannot be sent"), *Function->GetPathName());
		return false;
	}
	BeginBlock(Bunch, EBlock::Call, Target);
	EndBlock(Bunch, Payload);
	return SendBunch(Bunch);
}

void UActorChannel::ReadCall(FNetBitReader& Reader, UObject* Target)
{
	const bool bAtServer = Connection->Driver->IsServer();
	UFunction* Function = NetCalls::ReadFunction(Reader, Target);
	if (!Function || Function->HasAnyFunctionFlags(FUNC_NetServer) != bAtServer)
	{
		Reader.SetError(); // this function cannot be called from the other end
		return;
	}
	if (!bAtServer || Connection->GetCallAllowance().Admit(*Actor, *Target, *Function, Reader, Connection->Driver->GetElapsedTime()))
	{
		RunCall(Reader, Target, Function);
	}
}

void UActorChannel::RunCall(FNetBitReader& Arguments, UObject* Target, UFunction* Function)
{
	if (Connection->Driver->IsServer())
	{
		if (Actor->GetNetConnection() != Connection)
		{
			UE_LOG(LogNet, Verbose, TEXT("%s called %s on %s, which this client does not own"), *Connection->LowLevelDescribe(), *Function->GetName(),
				*Target->GetName());
			return;
		}
		Arguments.ArMaxSerializeSize = NetLimits::MaxClientTextBytes;
	}
	FString Refusal;
	NetCalls::ReadAndInvoke(Arguments, Target, Function, Refusal);
	if (!Refusal.IsEmpty())
	{
		Connection->Close({ ENetCloseResult::ValidationFailure, FString::Printf(TEXT("the arguments of %s were refused"), *Function->GetName()) });
	}
}
