#include "NetActors.h"

#include "Components/SceneComponent.h"
#include "Engine/ActorChannel.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"

TArray<FString> FNetEvents::Events;
int32 FNetTicket::NumWritten = 0;

void FNetEvents::Add(const UObject* Who, const FString& What)
{
	const UWorld* World = Who->GetWorld();
	Events.Add((World && World->GetNetMode() == NM_Client ? TEXT("client: ") : TEXT("server: ")) + What);
}

int32 FNetEvents::Count(const TCHAR* Text)
{
	int32 Result = 0;
	for (const FString& Event : Events)
	{
		Result += Event.Contains(Text);
	}
	return Result;
}

void FNetItem::PostReplicatedChange(const FNetItemArray& Array) { FNetEvents::Events.Add(FString::Printf(TEXT("client: item %d"), Value)); }

bool FNetCounter::NetDeltaSerialize(FNetDeltaSerializeInfo& Params)
{
	struct FState final : public INetDeltaBaseState
	{
		int32 Value = 0;
		virtual bool IsStateEqual(INetDeltaBaseState* Other) override { return Value == static_cast<FState*>(Other)->Value; }
	};
	if (!Params.Writer)
	{
		int32 Difference = 0;
		*Params.Reader << Difference;
		Value += Difference;
		return true;
	}
	int32 Difference = Value - (Params.OldState ? static_cast<FState*>(Params.OldState)->Value : 0);
	if (Difference == 0)
	{
		return false;
	}
	TSharedRef<FState> State = MakeShared<FState>();
	State->Value = Value;
	*Params.NewState = State;
	*Params.Writer << Difference;
	return true;
}

bool FNetTicket::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	NumWritten += Ar.IsSaving();
	Ar << Number;
	bOutSuccess = true;
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------

void UNetPart::OnRep_Level() { FNetEvents::Add(this, FString::Printf(TEXT("part level %d"), Level)); }

void UNetPart::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const { DOREPLIFETIME(UNetPart, Level); }

int32 UNetPart::GetFunctionCallspace(UFunction* Function, FFrame* Stack)
{
	return GetTypedOuter<AActor>() ? GetTypedOuter<AActor>()->GetFunctionCallspace(Function, Stack) : int32(FunctionCallspace::Local);
}

bool UNetPart::CallRemoteFunction(UFunction* Function, void* Parms, FOutParmRec* OutParms, FFrame* Stack)
{
	AActor* Actor = GetTypedOuter<AActor>();
	UNetDriver* Driver = Actor->GetNetDriver();
	return Driver && Driver->ProcessRemoteFunction(Actor, Function, Parms, OutParms, Stack, this);
}

void UNetPart::Server_Raise_Implementation(int32 By)
{
	Level += By;
	Client_Raised(Level);
}

void UNetPart::Client_Raised_Implementation(int32 To) { FNetEvents::Add(this, FString::Printf(TEXT("raised to %d"), To)); }

void UNetComponent::BeginPlay()
{
	Super::BeginPlay();
	FNetEvents::Add(this, FString::Printf(TEXT("component begins with %d"), Charge));
}

void UNetComponent::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(UNetComponent, Charge);
}

// ---------------------------------------------------------------------------------------------------------------------

ANetActor::ANetActor()
{
	bReplicates = true;
	bAlwaysRelevant = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
	Component = CreateDefaultSubobject<UNetComponent>(TEXT("NetComponent"));
}

void ANetActor::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(ANetActor, Number);
	DOREPLIFETIME_CONDITION_NOTIFY(ANetActor, Text, COND_None, REPNOTIFY_Always);
	DOREPLIFETIME(ANetActor, Place);
	DOREPLIFETIME(ANetActor, Pairs);
	DOREPLIFETIME(ANetActor, Class);
	DOREPLIFETIME(ANetActor, Friend);
	DOREPLIFETIME(ANetActor, Row);
	DOREPLIFETIME_CONDITION(ANetActor, OnlyAtFirst, COND_InitialOnly);
	DOREPLIFETIME_CONDITION(ANetActor, OnlyForOwner, COND_OwnerOnly);
	DOREPLIFETIME_CONDITION(ANetActor, NotForOwner, COND_SkipOwner);
	DOREPLIFETIME_CONDITION(ANetActor, Switched, COND_Custom);
	DOREPLIFETIME_WITH_PARAMS_FAST(ANetActor, Pushed, (FDoRepLifetimeParams{ COND_None, REPNOTIFY_OnChanged, true }));
	DOREPLIFETIME(ANetActor, Items);
	DOREPLIFETIME(ANetActor, Counter);
	DOREPLIFETIME(ANetActor, Parts);
}

void ANetActor::PreReplication(IRepChangedPropertyTracker& ChangedPropertyTracker)
{
	Super::PreReplication(ChangedPropertyTracker);
	DOREPLIFETIME_ACTIVE_OVERRIDE(ANetActor, Switched, bSendSwitched);
}

void ANetActor::OnRep_Number(int32 Before) { FNetEvents::Add(this, FString::Printf(TEXT("number %d to %d with text %s"), Before, Number, *Text)); }

void ANetActor::OnRep_Text() { FNetEvents::Add(this, TEXT("text ") + Text); }

void ANetActor::OnRep_Friend() { FNetEvents::Add(this, FString::Printf(TEXT("friend %d"), Friend != nullptr)); }

void ANetActor::OnRep_Pushed() { FNetEvents::Add(this, FString::Printf(TEXT("pushed %d"), Pushed)); }

void ANetActor::OnRep_Items() { FNetEvents::Add(this, FString::Printf(TEXT("items %d"), Items.Items.Num())); }

void ANetActor::Multicast_Tell_Implementation(const FString& What) { FNetEvents::Add(this, TEXT("told ") + What); }

void ANetActor::Multicast_Hint_Implementation(int32 What) { FNetEvents::Add(this, FString::Printf(TEXT("hint %d"), What)); }

UNetPart* ANetActor::AddPart(int32 Level)
{
	UNetPart* Part = NewObject<UNetPart>(this);
	Part->Level = Level;
	Parts.Add(Part);
	AddReplicatedSubObject(Part);
	return Part;
}

void ANetActor::BeginPlay()
{
	Super::BeginPlay();
	FNetEvents::Add(this, FString::Printf(TEXT("begins with %d"), Number));
}

void ANetActor::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	FNetEvents::Add(this, TEXT("ends"));
	Super::EndPlay(EndPlayReason);
}

void ANetActor::TornOff() { FNetEvents::Add(this, TEXT("torn off")); }

void ANetActor::NotifyActorChannelClosedForNetConnection(UNetConnection* Connection) { FNetEvents::Add(this, TEXT("channel closed")); }

ANetPushActor::ANetPushActor()
{
	bReplicates = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
	OwnPart = CreateDefaultSubobject<UNetPart>(TEXT("OwnPart"));
}

void ANetPushActor::Multicast_Ping_Implementation() { FNetEvents::Add(this, TEXT("ping")); }

bool ANetPushActor::ReplicateSubobjects(UActorChannel* Channel, FOutBunch* Bunch, FReplicationFlags* RepFlags)
{
	if (WhileWritten)
	{
		WhileWritten();
	}
	return Super::ReplicateSubobjects(Channel, Bunch, RepFlags) | (LoosePart && Channel->ReplicateSubobject(LoosePart, *Bunch, *RepFlags));
}

void ANetPushActor::SetValue(int32 NewValue)
{
	Value = NewValue;
	MARK_PROPERTY_DIRTY_FROM_NAME(ANetPushActor, Value, this);
}

void ANetPushActor::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME_WITH_PARAMS_FAST(ANetPushActor, Value, (FDoRepLifetimeParams{ COND_None, REPNOTIFY_OnChanged, true }));
}

// ---------------------------------------------------------------------------------------------------------------------

void ANetPlayerController::BeginPlay()
{
	Super::BeginPlay();
	FNetEvents::Add(this, TEXT("player begins"));
}

void ANetPlayerController::Server_Number_Implementation(int32 Number) { Numbers.Add(Number); }

bool ANetPlayerController::Server_Number_Validate(int32 Number) { return Number >= 0; }

void ANetPlayerController::Server_Bytes_Implementation(const TArray<uint8>& InBytes) { Bytes = InBytes; }

void ANetPlayerController::Server_Use_Implementation(AActor* Actor, TSubclassOf<AActor> InClass, FNetTicket Ticket)
{
	FNetEvents::Add(this, FString::Printf(TEXT("uses %s, %s, %d"), *GetNameSafe(Actor), *GetNameSafe(*InClass), Ticket.Number));
}

void ANetPlayerController::Client_Number_Implementation(int32 Number) { Numbers.Add(Number); }

void ANetPlayerController::Client_Bytes_Implementation(const TArray<uint8>& InBytes) { Bytes = InBytes; }
