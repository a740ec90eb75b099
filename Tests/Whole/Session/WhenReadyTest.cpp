#include "WhenReadyTypes.h"
#include "WorldFixture.h"

#include "Containers/StringConv.h"
#include "EngineUtils.h"
#include "KRGameState.h"
#include "KRSubsystem.h"
#include "KRWhenReady.h"
#include "Map/KRMapManager.h"
#include "UObject/UnrealType.h"
#include "World/KRWorldEventSubsystem.h"

namespace
{
	UObject* GetPointer(const FObjectProperty* Property, const AKRGameState* State)
	{
		return Property->GetObjectPropertyValue(Property->ContainerPtrToValuePtr<void>(State));
	}

	/** Keeps a server's clients from learning where the subsystems are. The server itself goes on using them. */
	class FWithheldSubsystems
	{
	public:
		explicit FWithheldSubsystems(UWorld* InServer)
			: Server(InServer)
			, State(InServer->GetGameState<AKRGameState>())
		{
			for (TFieldIterator<FObjectProperty> It(AKRGameState::StaticClass()); It; ++It)
			{
				UObject* const Subsystem = GetPointer(*It, State);
				if (It->PropertyClass->IsChildOf<AKRSubsystem>() && It->HasAnyPropertyFlags(CPF_Net) && Subsystem)
				{
					Withheld.Emplace(*It, Subsystem);
				}
			}
			// The server sends its values between these two.
			BeforeSending = FWorldDelegates::OnWorldPostActorTick.AddLambda([this](UWorld* World, ELevelTick, float) { SetPointers(World, false); });
			AfterSending = FWorldDelegates::OnWorldTickEnd.AddLambda([this](UWorld* World, ELevelTick, float) { SetPointers(World, true); });
		}
		~FWithheldSubsystems()
		{
			FWorldDelegates::OnWorldPostActorTick.Remove(BeforeSending);
			FWorldDelegates::OnWorldTickEnd.Remove(AfterSending);
		}

		bool IsEmpty() const { return Withheld.IsEmpty(); }
		/** Lets the clients learn of the next subsystem, and returns the property that points to it. */
		const FObjectProperty* ReleaseNext() { return Withheld.Pop().Key; }

	private:
		void SetPointers(UWorld* World, bool bAreSet)
		{
			for (const auto& [Property, Subsystem] : Withheld)
			{
				if (World == Server)
				{
					Property->SetObjectPropertyValue_InContainer(State, bAreSet ? Subsystem : nullptr);
				}
			}
		}

		UWorld* Server;
		AKRGameState* State;
		TArray<TPair<const FObjectProperty*, UObject*>> Withheld;
		FDelegateHandle BeforeSending;
		FDelegateHandle AfterSending;
	};

	/** Lists what listens to the events of an object: event, class of the listener and function. */
	TArray<FString> GetSubscriptions(UObject* Object)
	{
		TArray<FString> Found;
		for (TFieldIterator<FMulticastDelegateProperty> It(Object->GetClass()); It; ++It)
		{
			for (const FScriptDelegate& Each : It->ContainerPtrToValuePtr<FMulticastScriptDelegate>(Object)->GetInvocationList())
			{
				if (Each.GetUObject() && Each.GetUObject() != Object)
				{
					Found.Add(FString::Printf(TEXT("%s.%s: %s.%s"), *Object->GetClass()->GetName(), *It->GetName(), *Each.GetUObject()->GetClass()->GetName(),
						*Each.GetFunctionName().ToString()));
				}
			}
		}
		return Found;
	}

	/** Does the same for all subsystems of a world. */
	FString GetAllSubscriptions(UWorld* World)
	{
		TArray<FString> Found;
		for (TActorIterator<AKRSubsystem> It(World); It; ++It)
		{
			Found.Append(GetSubscriptions(*It));
		}
		Found.Sort();
		return FString::Join(Found, TEXT("\n"));
	}
}

class FWhenReady : public FWorldFixture
{
public:
	AWaitingActor& Spawn(UWorld* World)
	{
		AWaitingActor& Actor = *World->SpawnActor<AWaitingActor>();
		Actor.Number = NumActors++;
		Actor.Served = &Served;
		return Actor;
	}

	/** Lets the actor wait for the objects that the types name. */
	template<class... NeedTypes> static void Wait(AWaitingActor& Actor)
	{
		UKRWhenReady::Call(&Actor, [Self = &Actor](NeedTypes...) { Self->OnReady(); });
	}

	/** The numbers of the actors that were called, in this order. */
	TArray<int32> Served;

private:
	int32 NumActors = 0;
};

TEST_F(FWhenReady, AClientWhoseSubsystemsArriveOneByOneListensToAllThatAnotherListensTo)
{
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Start"));
	FTestWorld& Prompt = OpenClient(Server, TEXT("?Name=Ada"));
	Advance(2.0);
	const FString Expected = GetAllSubscriptions(Prompt);
	EXPECT_TRUE(Expected.Contains(TEXT("KRMapManager")));
	CloseWorld(Prompt);
	Advance(2.0);

	FWithheldSubsystems Withheld(Server);
	EXPECT_FALSE(Withheld.IsEmpty());
	FTestWorld& Late = OpenClient(Server, TEXT("?Name=Ada"), { .bWaitForBody = false });
	ASSERT_TRUE(AdvanceUntil([&] { return Late->GetGameState() && Late->GetGameState()->HasActorBegunPlay(); }));
	AKRGameState* const State = Late->GetGameState<AKRGameState>();
	Wait<UKRWhenReady::FAllSubsystems>(Spawn(Late));
	Advance(1.0);

	while (!Withheld.IsEmpty())
	{
		EXPECT_FALSE(State->AreClientSubsystemsValid() && Served.IsEmpty());
		const FObjectProperty* const Property = Withheld.ReleaseNext();
		SCOPED_TRACE(TCHAR_TO_UTF8(*Property->GetName()));
		EXPECT_FALSE(GetPointer(Property, State));
		for (TActorIterator<AKRSubsystem> It(Late.Get(), TSubclassOf<AKRSubsystem>(Property->PropertyClass.Get())); It; ++It)
		{
			EXPECT_EQ(FString::Join(GetSubscriptions(*It), TEXT("\n")), FString()) << "nobody can know this one yet";
		}
		ASSERT_TRUE(AdvanceUntil([&] { return GetPointer(Property, State) != nullptr; }, 5.0));
		Tick();
	}
	ASSERT_TRUE(AdvanceUntil([&] { return Late.GetPlayer()->GetPawn() != nullptr; }, 10.0));
	Advance(2.0);
	EXPECT_EQ(Served, TArray<int32>({ 0 }));
	EXPECT_EQ(GetAllSubscriptions(Late), Expected);
}

TEST_F(FWhenReady, ListenersAreCalledOnceAndInTheirOrderUnlessTheyHaveEnded)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start"));
	TObjectPtr<AKRWorldEventSubsystem>& Events = World->GetGameState<AKRGameState>()->mWorldEventSubsystem;
	AKRWorldEventSubsystem* const Missing = Events;
	Events = nullptr;

	AWaitingActor* Actors[8];
	for (AWaitingActor*& Actor : Actors)
	{
		Actor = &Spawn(World);
	}
	Wait<AKRWorldEventSubsystem&>(*Actors[3]);
	Wait<UKRWhenReady::FAllSubsystems>(*Actors[1]);
	Wait<AKRWorldEventSubsystem&>(*Actors[4]);
	Wait<AKRWorldEventSubsystem&>(*Actors[5]);
	Wait<AKRWorldEventSubsystem&>(*Actors[6]);
	Wait<AKRMapManager&, AKRWorldEventSubsystem&>(*Actors[0]);
	Wait<AKRWorldEventSubsystem&>(*Actors[3]); // waits already
	Wait<AKRMapManager&>(*Actors[7]);
	EXPECT_EQ(Served, TArray<int32>({ 7 })) << "what is there is given at once";
	Actors[4]->Destroy();
	Actors[5]->RouteEndPlay(EEndPlayReason::RemovedFromWorld);
	UKRWhenReady::Forget(Actors[6]);
	Advance(0.5);
	EXPECT_EQ(Served.Num(), 1);

	Events = Missing;
	Wait<AKRWorldEventSubsystem&>(*Actors[3]); // is served now, and no longer waits
	EXPECT_EQ(Served, TArray<int32>({ 7, 3 }));
	Tick();
	EXPECT_EQ(Served, TArray<int32>({ 7, 3, 1, 0 }));
	Advance(0.5);
	EXPECT_EQ(Served.Num(), 4);
}
