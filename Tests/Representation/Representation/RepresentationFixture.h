#pragma once

#include "Buildings.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "Net/NetSocket.h"
#include "Net/RepLayout.h"
#include "Representation/KRActorRepresentationManager.h"
#include "RepresentationTypes.h"
#include "UObject/StrongObjectPtr.h"

inline AKRActorRepresentationManager* ManagerOf(UWorld* World) { return AKRActorRepresentationManager::Get(World); }

/** Returns the world's representations of one type. The bodies of players have representations too, which most tests do not want to see. */
inline TArray<UKRActorRepresentation*> RepresentationsOf(UWorld* World, ERepresentationType Type = ERepresentationType::RT_Default)
{
	TArray<UKRActorRepresentation*> Representations;
	ManagerOf(World)->GetAllActorRepresentations(Representations);
	return Representations.FilterByPredicate([Type](const UKRActorRepresentation* Each) { return Each->GetRepresentationType() == Type; });
}

/** One delta, as it was written. */
struct FDelta
{
	TArray<uint8> Bytes;
	int64 NumBits = 0;
	int32 NumRemovals = 0;
	int32 NumRepresentations = 0;
	/** INDEX_NONE if representations stand before the count. */
	int32 NumPositions = INDEX_NONE;
};

/** A connection that a test drives by hand: it writes the deltas of a server's manager, and reads them into any other manager. */
class FDeltaLine : public INetSerializeCB
{
public:
	explicit FDeltaLine(UWorld* InServer)
		: Server(InServer)
	{}

	UPackageMap* GetMap() const { return &Server->GetNetDriver()->GetSharedMap(); }

	/** Returns the next delta, or nothing if the writer has nothing to say. */
	TOptional<FDelta> Write()
	{
		FNetBitWriter Writer(GetMap(), 1024);
		TSharedPtr<INetDeltaBaseState> NewState;
		FNetDeltaSerializeInfo Info = MakeInfo(Server);
		Info.Writer = &Writer;
		Info.OldState = State.Get();
		Info.NewState = &NewState;
		const bool bWrote = FKRActorRepresentationReplicator().NetDeltaSerialize(Info);
		State = NewState;
		EXPECT_EQ(bWrote, Writer.GetNumBits() > 0);
		return bWrote ? Describe(Writer) : TOptional<FDelta>();
	}

	bool Read(UWorld* Receiver, const FDelta& Delta)
	{
		FNetBitReader Reader(GetMap(), Delta.Bytes.GetData(), Delta.NumBits);
		FNetDeltaSerializeInfo Info = MakeInfo(Receiver);
		Info.Reader = &Reader;
		const bool bRead = FKRActorRepresentationReplicator().NetDeltaSerialize(Info);
		EXPECT_NE(bRead, Reader.IsError());
		return bRead;
	}

	static FDelta Describe(FBitWriter& Writer)
	{
		FDelta Delta;
		Delta.Bytes.Append(Writer.GetData(), int32(Writer.GetNumBytes()));
		Delta.NumBits = Writer.GetNumBits();
		FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
		Reader << Delta.NumRemovals;
		for (int32 Index = 0; Index < Delta.NumRemovals && !Reader.IsError(); ++Index)
		{
			FGuid ID;
			Reader << ID;
		}
		Reader << Delta.NumRepresentations;
		if (Delta.NumRepresentations == 0)
		{
			Reader << Delta.NumPositions;
		}
		return Delta;
	}

	virtual void NetSerializeStruct(FNetDeltaSerializeInfo& Params) override
	{
		FBitArchive& Ar = Params.Writer ? static_cast<FBitArchive&>(*Params.Writer) : *Params.Reader;
		FRepLayout().SerializePropertiesForStruct(Params.Struct, Ar, Params.Map, Params.Data, Params.bOutHasMoreUnmapped);
	}

private:
	FNetDeltaSerializeInfo MakeInfo(UWorld* World)
	{
		FNetDeltaSerializeInfo Info;
		Info.Object = ManagerOf(World);
		Info.Map = GetMap();
		Info.NetSerializeCB = this;
		return Info;
	}

	UWorld* Server;
	TSharedPtr<INetDeltaBaseState> State;
};

/** The start map, with pins on it. */
class FRepresentationFixture : public FBuildingFixture
{
public:
	/** Far beyond the reach of any player. */
	static inline const FVector FarAway = FVector(200000, 0, 0);

	virtual ~FRepresentationFixture() override { NetSockets::SetLocalConditions({}); }

	static AMapPin* SpawnPin(UWorld* World, const FVector& Location = FarAway, bool bIsStatic = true, UClass* RepresentationClass = nullptr)
	{
		AMapPin* Pin = World->SpawnActorDeferred<AMapPin>(AMapPin::StaticClass(), FTransform(Location));
		Pin->bIsStatic = bIsStatic;
		Pin->RepresentationClass = RepresentationClass;
		Pin->FinishSpawning(FTransform(Location));
		return Pin;
	}

	/** Joins over a connection, and waits until the client has its body and the representations. */
	FTestWorld& Connect(FTestWorld& Server, const TCHAR* Name = TEXT("Ada"))
	{
		FTestWorld& Client = OpenClient(Server, FString(TEXT("?Name=")) + Name);
		Advance(2.0);
		return Client;
	}

	static TStrongObjectPtr<URepresentationListener> ListenTo(UWorld* World)
	{
		TStrongObjectPtr<URepresentationListener> Listener(NewObject<URepresentationListener>());
		Listener->Listen(ManagerOf(World));
		return Listener;
	}
};
