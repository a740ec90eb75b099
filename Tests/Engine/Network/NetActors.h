#pragma once

#include "Components/ActorComponent.h"
#include "GameFramework/Actor.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/PlayerController.h"
#include "Net/Serialization/FastArraySerializer.h"
#include "NetActors.generated.h"

/** Remembers what was called on the objects below, on both sides. */
struct FNetEvents
{
	static TArray<FString> Events;

	static void Add(const UObject* Who, const FString& What);
	static int32 Count(const TCHAR* Text);
	static int32 Find(const TCHAR* Text)
	{
		return Events.IndexOfByPredicate([Text](const FString& Event) { return Event.Contains(Text); });
	}
};

USTRUCT()
struct FNetItem : public FFastArraySerializerItem
{
	GENERATED_BODY()

	UPROPERTY()
	int32 Value = 0;

	UPROPERTY()
	TObjectPtr<AActor> Target;

	UPROPERTY(NotReplicated)
	int32 Secret = 0;

	void PostReplicatedChange(const struct FNetItemArray& Array);
};

USTRUCT()
struct FNetItemArray : public FFastArraySerializer
{
	GENERATED_BODY()

	UPROPERTY()
	TArray<FNetItem> Items;

	bool NetDeltaSerialize(FNetDeltaSerializeInfo& Params) { return FastArrayDeltaSerialize(Items, Params, *this); }
};

template<> struct TStructOpsTypeTraits<FNetItemArray> : public TStructOpsTypeTraitsBase2<FNetItemArray>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** Numbers that travel as the difference to the last ones: nothing of it can be missed. */
USTRUCT()
struct FNetCounter
{
	GENERATED_BODY()

	int32 Value = 0;

	bool NetDeltaSerialize(FNetDeltaSerializeInfo& Params);
};

template<> struct TStructOpsTypeTraits<FNetCounter> : public TStructOpsTypeTraitsBase2<FNetCounter>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** Counts how often it is written. */
USTRUCT()
struct FNetTicket
{
	GENERATED_BODY()

	int32 Number = 0;
	static int32 NumWritten;

	bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess);
};

template<> struct TStructOpsTypeTraits<FNetTicket> : public TStructOpsTypeTraitsBase2<FNetTicket>
{
	enum
	{
		WithNetSerializer = true
	};
};

USTRUCT()
struct FNetPair
{
	GENERATED_BODY()

	UPROPERTY()
	FName Name;

	UPROPERTY()
	TArray<int32> Numbers;

	UPROPERTY(NotReplicated)
	int32 Secret = 0;

	UPROPERTY()
	TArray<TObjectPtr<AActor>> Friends;

	bool operator==(const FNetPair& Other) const { return Name == Other.Name && Numbers == Other.Numbers; }
};

/** A part that only the server makes. */
UCLASS()
class UNetPart : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(ReplicatedUsing=OnRep_Level)
	int32 Level = 0;

	UFUNCTION()
	void OnRep_Level();

	virtual bool IsSupportedForNetworking() const override { return true; }
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	virtual int32 GetFunctionCallspace(UFunction* Function, FFrame* Stack) override;
	virtual bool CallRemoteFunction(UFunction* Function, void* Parms, FOutParmRec* OutParms, FFrame* Stack) override;

	UFUNCTION(Server, Reliable)
	void Server_Raise(int32 By);
	UFUNCTION(Client, Reliable)
	void Client_Raised(int32 To);
};

UCLASS()
class UNetComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UNetComponent() { SetIsReplicatedByDefault(true); }

	UPROPERTY(Replicated)
	int32 Charge = 0;

	virtual void BeginPlay() override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
};

/** Has a property of every kind that travels. */
UCLASS()
class ANetActor : public AActor
{
	GENERATED_BODY()

public:
	ANetActor();

	UPROPERTY(ReplicatedUsing=OnRep_Number)
	int32 Number = 7;

	UPROPERTY(ReplicatedUsing=OnRep_Text)
	FString Text;

	UPROPERTY(Replicated)
	FVector Place = FVector::ZeroVector;

	UPROPERTY(Replicated)
	TArray<FNetPair> Pairs;

	UPROPERTY(Replicated)
	TSubclassOf<AActor> Class;

	UPROPERTY(ReplicatedUsing=OnRep_Friend)
	TObjectPtr<AActor> Friend;

	UPROPERTY(Replicated)
	int32 Row[3] = {};

	UPROPERTY(Replicated)
	int32 OnlyAtFirst = 0;

	UPROPERTY(Replicated)
	int32 OnlyForOwner = 0;

	UPROPERTY(Replicated)
	int32 NotForOwner = 0;

	UPROPERTY(Replicated)
	int32 Switched = 0;
	bool bSendSwitched = false;

	UPROPERTY(ReplicatedUsing=OnRep_Pushed)
	int32 Pushed = 0;

	UPROPERTY(ReplicatedUsing=OnRep_Items)
	FNetItemArray Items;

	UPROPERTY(Replicated)
	FNetCounter Counter;

	UPROPERTY(Replicated)
	TArray<TObjectPtr<UNetPart>> Parts;

	UPROPERTY()
	TObjectPtr<UNetComponent> Component;

	UFUNCTION()
	void OnRep_Number(int32 Before);
	UFUNCTION()
	void OnRep_Text();
	UFUNCTION()
	void OnRep_Friend();
	UFUNCTION()
	void OnRep_Pushed();
	UFUNCTION()
	void OnRep_Items();

	UFUNCTION(NetMulticast, Reliable)
	void Multicast_Tell(const FString& What);
	UFUNCTION(NetMulticast, Unreliable)
	void Multicast_Hint(int32 What);

	UNetPart* AddPart(int32 Level);

	virtual void BeginPlay() override;
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason) override;
	virtual void TornOff() override;
	virtual void NotifyActorChannelClosedForNetConnection(UNetConnection* Connection) override;
	virtual void PreReplication(IRepChangedPropertyTracker& ChangedPropertyTracker) override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
};

/** All of its properties are marked when they change. */
UCLASS()
class ANetPushActor : public AActor
{
	GENERATED_BODY()

public:
	ANetPushActor();

	UPROPERTY(Replicated)
	int32 Value = 0;

	/** Code of the game that runs each time the actor is written to a connection. */
	TFunction<void()> WhileWritten;

	/** Registered nowhere: the actor sends it by itself. */
	UPROPERTY()
	TObjectPtr<UNetPart> LoosePart;

	/** Clients make it too. */
	UPROPERTY()
	TObjectPtr<UNetPart> OwnPart;

	UFUNCTION(NetMulticast, Reliable)
	void Multicast_Ping();

	void SetValue(int32 NewValue);
	virtual bool ReplicateSubobjects(UActorChannel* Channel, FOutBunch* Bunch, FReplicationFlags* RepFlags) override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
};

UCLASS()
class ANetPlayerController : public APlayerController
{
	GENERATED_BODY()

public:
	TArray<int32> Numbers;
	TArray<uint8> Bytes;

	virtual void BeginPlay() override;

	UFUNCTION(Server, Reliable, WithValidation)
	void Server_Number(int32 Number);
	UFUNCTION(Server, Reliable)
	void Server_Bytes(const TArray<uint8>& InBytes);
	UFUNCTION(Server, Reliable)
	void Server_Use(AActor* Actor, TSubclassOf<AActor> InClass, FNetTicket Ticket);
	UFUNCTION(Client, Reliable)
	void Client_Number(int32 Number);
	UFUNCTION(Client, Reliable)
	void Client_Bytes(const TArray<uint8>& InBytes);
};

UCLASS()
class ANetGameMode : public AGameModeBase
{
	GENERATED_BODY()

public:
	ANetGameMode() { PlayerControllerClass = ANetPlayerController::StaticClass(); }
};
