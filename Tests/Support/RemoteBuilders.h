#pragma once

#include "EngineUtils.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "HologramFixture.h"
#include "Net/NetSocket.h"
#include "Progression/KRRecipeManager.h"
#include "Resources/KRBuildDescriptor.h"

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

	/** Offers the hologram its next step, and returns whether the placement is complete. Nothing is sent, so the test can still inspect or forge it. */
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
			Each->SetCurrentBuildGunMode(Package ? LoadContentClass(Package) : nullptr);
		}
	}

	/** Lets the server read and validate the placement, without building it. Returns the server's disqualifiers. */
	FString Send(AActor* UpgradeTarget = nullptr) const
	{
		FConstructHologramMessage Message = Gun->MakeMessage();
		Message.UpgradeActor = UpgradeTarget;
		return OnServer->Receive(Message) ? ReasonsOf(OnServer->GetHologram()) : TEXT("malformed");
	}

	/** Hands a request to the server's gun at once, which validates, builds, charges and upgrades. Returns the building, or null if it is refused. */
	template<class T> T* Request(const FConstructHologramMessage& Message) const
	{
		const UClass* const BuildClass = UKRBuildDescriptor::GetBuildClass(UKRRecipe::GetDescriptorForRecipe(Message.Recipe).Get());
		AActor* Built = nullptr;
		const FDelegateHandle Handle = OnServer->GetWorld()->AddOnActorSpawnedHandler(
			FOnActorSpawned::FDelegate::CreateLambda([&](AActor* Actor) { Built = !Built && Actor->GetClass() == BuildClass ? Actor : Built; }));
		OnServer->GetBuildState()->Server_ConstructHologram(Message.ConstructionID, Message);
		OnServer->GetWorld()->RemoveOnActorSpawnedHandler(Handle);
		return Cast<T>(Built);
	}

	/** Requests the placement in hand, which the server must accept. The upgrade target is an actor of the server. */
	template<class T> T* Build(AActor* UpgradeTarget = nullptr) const
	{
		FConstructHologramMessage Message = Gun->MakeMessage();
		Message.UpgradeActor = UpgradeTarget;
		if (Gun == OnServer)
		{
			// A gun writes its placement only on a client.
			GetHologram()->WriteConstructMessage(Message, OnServer->GetPackageMap());
		}
		T* const Built = Request<T>(Message);
		checkf(Built, TEXT("The server refuses: %s"), *ReasonsOf(OnServer->GetHologram()));
		return Built;
	}

	/** Returns how many of an item the builder has on the server. */
	int32 Count(const TCHAR* Item = TEXT("Items/Desc_TinPlate")) const { return OnServer->GetBuilderInventory()->GetNumItems(LoadContentClass(Item)); }

	/** Fills the builder's clay and tin plates up to 100 again. */
	void Restock() const
	{
		for (const TCHAR* Item : { TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TinPlate") })
		{
			if (Count(Item) < 100)
			{
				OnServer->GetBuilderInventory()->AddStack(FInventoryStack(100 - Count(Item), LoadContentClass(Item)), true);
			}
		}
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
		Newest->GetPawn()->TeleportTo(FVector(0, 0, 100), FRotator::ZeroRotator); // The game draws where a player starts, perhaps far from the site.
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
