#pragma once

#include "EngineUtils.h"
#include "HologramFixture.h"
#include "Net/NetSocket.h"
#include "Progression/KRRecipeManager.h"

/** Returns the actors of a class that have not been dismantled. */
template<class T> TArray<T*> FindStanding(UWorld* World)
{
	TArray<T*> Found;
	for (TActorIterator<T> It(World); It; ++It)
	{
		if (!It->GetIsDismantled())
		{
			Found.Add(*It);
		}
	}
	return Found;
}

/** Returns how many tin plates the hologram and its children cost. */
inline int32 PlatesFor(const AKRHologram* Hologram)
{
	UClass* const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	const TArray<FItemAmount> Cost = Hologram->GetCost(true);
	const FItemAmount* const Entry = Cost.FindByPredicate([Plate](const FItemAmount& Amount) { return Amount.ItemClass == Plate; });
	return Entry ? Entry->Amount : 0;
}

/** A player at a client, with the gun of that client and its counterpart on the server. */
struct FRemoteBuilder
{
	UWorld* GetWorld() const { return Gun->GetWorld(); }
	AKRHologram* GetHologram() const { return Gun->GetHologram(); }

	/** Presses the primary fire, as the gun does, and returns whether the placement is complete. */
	bool Click() const { return GetHologram()->CanTakeNextBuildStep() && GetHologram()->DoMultiStepPlacement(false); }

	/** Aims at a port from in front of it and a little above. */
	void AimAtPort(const USceneComponent* Port) const
	{
		Gun->AimAt(Port->GetComponentLocation(), Port->GetComponentLocation() + Port->GetForwardVector() * 600 + FVector(0, 0, 100));
	}

	/** Aims level into the open, so that the aim passes over a foot at that height. */
	void AimAtHeight(const FVector& Foot, double Height) const { Gun->AimAt(Foot + FVector(0, 2000, Height), Foot + FVector(0, 3000, Height)); }

	void SetMode(const TCHAR* Package) const
	{
		for (ATestBuildGun* const Each : { Gun, OnServer })
		{
			SetValue<UClass*>(Each, TEXT("mCurrentBuildGunMode"), Package ? LoadContentClass(Package) : nullptr);
		}
	}

	/** Lets the server read and validate the placement, without building it. Returns the server's disqualifiers. */
	FString Send(AActor* UpgradeTarget = nullptr) const
	{
		FConstructHologramMessage Message = Gun->MakeMessage();
		Message.UpgradeActor = UpgradeTarget;
		return OnServer->Receive(Message) ? ReasonsOf(OnServer->GetHologram()) : TEXT("malformed");
	}

	/** Builds what the server has just received, and replaces the upgrade target with it. */
	template<class T> T* BuildReceived() const
	{
		AKRHologram* const Hologram = OnServer->GetHologram();
		AActor* const Old = Hologram->GetUpgradedActor();
		TArray<AActor*> Children;
		T* const Built = CastChecked<T>(Hologram->Construct(Children, {}));
		if (Old)
		{
			IKRDismantleInterface::Execute_Upgrade(Old, Built);
			IKRDismantleInterface::Execute_Dismantle(Old);
		}
		return Built;
	}

	ATestBuildGun* Gun = nullptr;
	ATestBuildGun* OnServer = nullptr;
};

/** A server whose builders play at clients. A fixture that derives from it unlocks its recipes, and then adds Ada. */
class FRemoteBuilders : public FHologramFixture
{
public:
	~FRemoteBuilders() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	void Unlock(std::initializer_list<const TCHAR*> Recipes)
	{
		for (const TCHAR* Recipe : Recipes)
		{
			AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(Recipe));
		}
	}

	FRemoteBuilder AddBuilder(const TCHAR* Login)
	{
		FTestWorld& Client = OpenClient(Server, Login);
		APlayerController* Newest = nullptr;
		for (auto It = Server->GetPlayerControllerIterator(); It; ++It)
		{
			Newest = It->Get();
		}
		Equip(Newest);

		FRemoteBuilder Builder = { .OnServer = Gun };
		const auto HasGun = [&]
		{
			for (TActorIterator<ATestBuildGun> It(Client.Get()); It; ++It)
			{
				Builder.Gun = It->GetOwner() && It->GetInstigator() == Client.GetPlayer()->GetPawn() ? *It : Builder.Gun;
			}
			return Builder.Gun != nullptr;
		};
		EXPECT_TRUE(AdvanceUntil(HasGun, 5));
		Advance(1);
		return Builder;
	}

	/** Gives the new buildings of the server the time to reach the clients. */
	void Replicate() { Advance(1); }

	FRemoteBuilder Ada;
};
