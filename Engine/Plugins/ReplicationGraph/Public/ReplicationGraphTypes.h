#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/Set.h"
#include "Delegates/Delegate.h"
#include "Engine/NetDriver.h"
#include "GameFramework/Actor.h"
#include "Math/Vector.h"
#include "Misc/OutputDevice.h"
#include "Templates/Function.h"
#include "Templates/UniquePtr.h"
#include "UObject/Class.h"
#include "UObject/ObjectKey.h"

class UActorChannel;
class UNetReplicationGraphConnection;
class UReplicationGraph;

using FActorRepListType = AActor*;
using FNetViewerArray = TArray<FNetViewer, TInlineAllocator<4>>;

/** Returns whether a node may return this actor to a connection. */
REPLICATIONGRAPH_API bool IsActorValidForReplicationGather(const FActorRepListType& In);
REPLICATIONGRAPH_API bool IsActorValidForReplication(const FActorRepListType& In);

/** A list of actors that may be replicated. */
class FActorRepListRefView
{
public:
	int32 Num() const { return Actors.Num(); }
	bool IsEmpty() const { return Actors.IsEmpty(); }
	FActorRepListType operator[](int32 Index) const { return Actors[Index]; }
	void Add(const FActorRepListType& Actor) { Actors.Add(Actor); }
	/** Adds the actor unless the list already has it. */
	bool ConditionalAdd(const FActorRepListType& Actor)
	{
		const int32 Before = Actors.Num();
		return Actors.AddUnique(Actor) == Before;
	}
	bool Contains(const FActorRepListType& Actor) const { return Actors.Contains(Actor); }
	/**
	 * Returns the number of frames over which the list is spread. Most actors of a long list have nothing to send, so a frame looks at every n-th.
	 * All have their turn within half a second, unless that would be too many for one frame.
	 */
	uint32 GetNumTurns() const
	{
		const uint32 Num = uint32(Actors.Num());
		return 1 + FMath::Max(FMath::Min(Num / MinActorsPerTurn, MaxTurns), Num / MaxActorsPerTurn);
	}
	static constexpr uint32 MinActorsPerTurn = 30;
	static constexpr uint32 MaxActorsPerTurn = 250;
	static constexpr uint32 MaxTurns = 14;
	/** Removes the actor, and moves the last one to its index. */
	bool RemoveFast(const FActorRepListType& Actor) { return Actors.RemoveSingleSwap(Actor) > 0; }
	void RemoveAtSwap(int32 Index) { Actors.RemoveAtSwap(Index); }
	void Reset(int32 ExpectedMaxSize = 0) { Actors.Reset(ExpectedMaxSize); }
	void Reserve(int32 Size) { Actors.Reserve(Size); }
	void TearDown() { Actors.Empty(); }
	void CopyContentsFrom(const FActorRepListRefView& Source) { Actors = Source.Actors; }

	FActorRepListType* begin() { return Actors.GetData(); }
	FActorRepListType* end() { return Actors.GetData() + Actors.Num(); }
	const FActorRepListType* begin() const { return Actors.GetData(); }
	const FActorRepListType* end() const { return Actors.GetData() + Actors.Num(); }

private:
	TArray<FActorRepListType> Actors;
};

/** An actor that is added or removed, with its class and its level. */
struct REPLICATIONGRAPH_API FNewReplicatedActorInfo
{
	explicit FNewReplicatedActorInfo(const FActorRepListType& InActor);

	AActor* GetActor() const { return Actor; }

	AActor* Actor;
	FName StreamingLevelName; // None for the persistent level
	UClass* Class;
};

/** Stores a value for some classes. A class without one gets that of its nearest base class, which is then remembered. */
template<typename ValueType> class TClassMap
{
public:
	TFunction<bool(UClass*, ValueType&)> InitNewElement; // creates a value if neither the class nor a base class has one

	void Set(UClass* Class, const ValueType& Value)
	{
		Own.Add(Class, Value);
		Found.Reset();
	}
	ValueType* Get(UClass* Class)
	{
		if (ValueType* Known = Found.Find(Class))
		{
			return Known;
		}
		for (UClass* Base = Class; Base; Base = Base->GetSuperClass())
		{
			if (const ValueType* Value = Own.Find(Base))
			{
				return &Found.Add(Class, ValueType(*Value));
			}
		}
		ValueType New = ValueType();
		if (InitNewElement && InitNewElement(Class, New))
		{
			Set(Class, New);
			return Get(Class);
		}
		return nullptr;
	}
	ValueType& GetChecked(UClass* Class)
	{
		ValueType* Value = Get(Class);
		checkf(Value, TEXT("There is no value for the class %s or its base classes"), *GetNameSafe(Class));
		return *Value;
	}
	bool Contains(UClass* Class, bool bIncludeSuperClasses) { return bIncludeSuperClasses ? Get(Class) != nullptr : Own.Contains(Class); }
	void Reset()
	{
		Own.Reset();
		Found.Reset();
	}

private:
	// A content class may be collected, and another class may then get its address.
	TMap<FObjectKey, ValueType> Own;
	TMap<FObjectKey, ValueType> Found;
};

/** The replication settings of a class. */
struct REPLICATIONGRAPH_API FClassReplicationInfo
{
	float DistancePriorityScale = 1.f;
	float StarvationPriorityScale = 1.f;
	float AccumulatedNetPriorityBias = 0.f;
	uint16 ReplicationPeriodFrame = 1; // the actor is sent at most once in this many frames
	uint16 FastPath_ReplicationPeriodFrame = 1;
	uint16 ActorChannelFrameTimeout = 4; // the number of frames after which the channel of an actor that no node returns is closed; 0 for never
	TFunction<bool(AActor*)> FastSharedReplicationFunc;

	void SetCullDistanceSquared(float InCullDistanceSquared)
	{
		CullDistanceSquared = InCullDistanceSquared;
		CullDistance = FMath::Sqrt(InCullDistanceSquared);
	}
	/** Returns the cull distance. 0 means that the actor is relevant at any distance. */
	float GetCullDistance() const { return CullDistance; }
	float GetCullDistanceSquared() const { return CullDistanceSquared; }
	/** Returns a text with the settings that differ from the defaults. */
	FString BuildDebugStringDelta() const;

private:
	float CullDistance = 0.f;
	float CullDistanceSquared = 0.f;
};

struct FGlobalActorReplicationInfo;
DECLARE_MULTICAST_DELEGATE_TwoParams(FNotifyActorFlushDormancy, FActorRepListType, FGlobalActorReplicationInfo&);
DECLARE_MULTICAST_DELEGATE_FourParams(FNotifyActorDormancyChange, FActorRepListType, FGlobalActorReplicationInfo&, ENetDormancy /*New*/, ENetDormancy /*Old*/);

/** The graph's data of an actor that all connections share. */
struct FGlobalActorReplicationInfo
{
	explicit FGlobalActorReplicationInfo(const FClassReplicationInfo& ClassInfo)
		: Settings(ClassInfo)
	{}

	uint32 ForceNetUpdateFrame = 0;
	FVector WorldLocation = FVector::ZeroVector;
	bool bWantsToBeDormant = false;
	bool bIsRouted = false; // Whether the actor was handed to the nodes. A dependency alone also makes a record.
	FClassReplicationInfo Settings;

	struct FEvents
	{
		FNotifyActorFlushDormancy DormancyFlush;
		FNotifyActorDormancyChange DormancyChange;
	} Events;

	/** Returns the actors that are replicated to a connection whenever this one is. */
	const FActorRepListRefView& GetDependentActorList() const { return DependentActors; }
	/** Returns whether the actor depends on another one, or another one on it. */
	bool HasDependencies() const { return DependentActors.Num() > 0 || ParentActors.Num() > 0; }

private:
	friend struct FGlobalActorReplicationInfoMap;
	FActorRepListRefView DependentActors;
	FActorRepListRefView ParentActors;
};

enum class EActorRepListTypeFlags : uint8
{
	Default = 0,
	FastShared = 1,
	Max,
};

/** The shared data of all actors, and the settings of their classes. */
struct REPLICATIONGRAPH_API FGlobalActorReplicationInfoMap
{
	FGlobalActorReplicationInfo& Get(const FActorRepListType& Actor);
	FGlobalActorReplicationInfo* Find(const FActorRepListType& Actor);
	int32 Remove(const FActorRepListType& Actor);
	void SetClassInfo(UClass* Class, const FClassReplicationInfo& Info) { ClassMap.Set(Class, Info); }
	FClassReplicationInfo& GetClassInfo(UClass* Class) { return ClassMap.GetChecked(Class); }
	void SetInitClassInfoFunc(TFunction<bool(UClass*, FClassReplicationInfo&)> Func) { ClassMap.InitNewElement = MoveTemp(Func); }

	void AddDependentActor(AActor* Parent, AActor* Child);
	void RemoveDependentActor(AActor* Parent, AActor* Child);
	void RemoveAllActorDependencies(AActor* Actor);
	int32 Num() const { return ActorMap.Num(); }
	void Reset() { ActorMap.Reset(); }

private:
	TMap<FActorRepListType, TUniquePtr<FGlobalActorReplicationInfo>> ActorMap;
	TClassMap<FClassReplicationInfo> ClassMap;
};

/** The graph's data of an actor for one connection. */
struct FConnectionReplicationActorInfo
{
	FConnectionReplicationActorInfo() = default;
	explicit FConnectionReplicationActorInfo(FGlobalActorReplicationInfo& InGlobalInfo)
		: GlobalInfo(&InGlobalInfo)
		, ReplicationPeriodFrame(InGlobalInfo.Settings.ReplicationPeriodFrame)
	{
		SetCullDistanceSquared(InGlobalInfo.Settings.GetCullDistanceSquared());
	}

	FGlobalActorReplicationInfo* GlobalInfo = nullptr;
	UActorChannel* Channel = nullptr;
	uint32 LastRepFrameNum = 0;
	uint32 LastGatheredFrameNum = 0; // the last frame in which a node has returned the actor, and it was near enough
	uint32 LastConsideredFrameNum = 0;
	uint16 ReplicationPeriodFrame = 1; // may change in each frame, and counts from the last one in which the actor was sent
	bool bDormantOnConnection = false;
	bool bMayWaitForTurn = false; // Whether the actor is in a list so long that a frame looks only at a share of it.
	bool bIsRemoved = false; // Whether the actor has left the graph. GlobalInfo is gone then.

	void SetCullDistanceSquared(float InCullDistanceSquared) { CullDistanceSquared = InCullDistanceSquared; }
	float GetCullDistanceSquared() const { return CullDistanceSquared; }

private:
	float CullDistanceSquared = 0.f;
};

/** The data of all actors for one connection. */
struct REPLICATIONGRAPH_API FPerConnectionActorInfoMap
{
	void SetGlobalMap(FGlobalActorReplicationInfoMap* InGlobalMap) { GlobalMap = InGlobalMap; }
	FConnectionReplicationActorInfo& FindOrAdd(const FActorRepListType& Actor);
	FConnectionReplicationActorInfo* Find(const FActorRepListType& Actor) const;
	/** Removes the actor's record. It stays in memory until ForgetRemoved is called, because the graph may be in the middle of writing the actor. */
	void RemoveActor(const FActorRepListType& Actor);
	void ForgetRemoved() { Removed.Reset(); }
	int32 Num() const { return ActorMap.Num(); }
	auto CreateIterator() { return ActorMap.CreateIterator(); }
	auto begin() { return ActorMap.begin(); }
	auto end() { return ActorMap.end(); }

private:
	TMap<FActorRepListType, TUniquePtr<FConnectionReplicationActorInfo>> ActorMap;
	TArray<TUniquePtr<FConnectionReplicationActorInfo>> Removed;
	FGlobalActorReplicationInfoMap* GlobalMap = nullptr;
};

/** The lists that the nodes return for one connection. They are not copied. */
struct FGatheredReplicationActorLists
{
	void AddReplicationActorList(const FActorRepListRefView& List, EActorRepListTypeFlags Flags = EActorRepListTypeFlags::Default)
	{
		if (List.Num() > 0)
		{
			Lists.Add(&List);
			NumActors += List.Num();
		}
	}
	void Reset()
	{
		Lists.Reset();
		NumActors = 0;
	}
	const TArray<const FActorRepListRefView*>& GetLists(EActorRepListTypeFlags Flags = EActorRepListTypeFlags::Default) const { return Lists; }

private:
	TArray<const FActorRepListRefView*> Lists;
	int32 NumActors = 0;
};

/** The connection for which a node gathers, and where it adds its lists. */
struct FConnectionGatherActorListParameters
{
	FConnectionGatherActorListParameters(FNetViewerArray& InViewers, UNetReplicationGraphConnection& InConnectionManager,
		const TSet<FName>& InClientVisibleLevelNames, uint32 InReplicationFrameNum, FGatheredReplicationActorLists& InOutGatheredReplicationLists)
		: Viewers(InViewers)
		, ConnectionManager(InConnectionManager)
		, ReplicationFrameNum(InReplicationFrameNum)
		, OutGatheredReplicationLists(InOutGatheredReplicationLists)
		, ClientVisibleLevelNamesRef(InClientVisibleLevelNames)
	{}

	FNetViewerArray& Viewers;
	UNetReplicationGraphConnection& ConnectionManager;
	uint32 ReplicationFrameNum;
	FGatheredReplicationActorLists& OutGatheredReplicationLists;
	const TSet<FName>& ClientVisibleLevelNamesRef;

	bool CheckClientVisibilityForLevel(const FName& StreamingLevelName) const { return ClientVisibleLevelNamesRef.Contains(StreamingLevelName); }
};

/** Lists of actors, one for each streaming level. */
struct REPLICATIONGRAPH_API FStreamingLevelActorListCollection
{
	struct FStreamingLevelActors
	{
		FName StreamingLevelName;
		FActorRepListRefView ReplicationActorList;
	};

	void AddActor(const FNewReplicatedActorInfo& ActorInfo);
	bool RemoveActor(const FNewReplicatedActorInfo& ActorInfo, bool bWarnIfNotFound, UObject* Outer);
	/** Gathers the lists of the levels that the client has loaded. */
	void Gather(const FConnectionGatherActorListParameters& Params) const;
	void Reset() { StreamingLevelLists.Reset(); }
	int32 NumLevels() const { return StreamingLevelLists.Num(); }

	TArray<TUniquePtr<FStreamingLevelActors>> StreamingLevelLists; // pointers, because the lists must not move in memory while they are gathered
};

/** Writes a description of the graph as indented text. */
struct FReplicationGraphDebugInfo
{
	explicit FReplicationGraphDebugInfo(FOutputDevice& InAr)
		: Ar(InAr)
	{}

	FOutputDevice& Ar;
	const TCHAR* IndentString = TEXT("  ");
	FString CurrentIndentString;
	bool bShowEmptyNodes = false;

	void Log(const FString& Text) { Ar.Logf(TEXT("%s%s"), *CurrentIndentString, *Text); }
	void PushIndent() { CurrentIndentString += IndentString; }
	void PopIndent() { CurrentIndentString.LeftChopInline(FCString::Strlen(IndentString)); }
};

REPLICATIONGRAPH_API void LogActorRepList(FReplicationGraphDebugInfo& DebugInfo, FString Prefix, const FActorRepListRefView& List);
