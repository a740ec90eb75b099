// Net drivers and the way to other servers.

#include "CoreGlobals.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/NetDriver.h"

EBrowseReturnVal::Type UEngine::BrowseToServer(FWorldContext& WorldContext, const FURL& URL, FString& Error)
{
	Error = FString::Printf(TEXT("There is no net driver that connects to %s"), *URL.GetHostPortString());
	return EBrowseReturnVal::Failure;
}

void UEngine::MovePendingLevel(FWorldContext& WorldContext, UPendingNetGame* Pending, UWorld* NewWorld)
{
}

void UEngine::TickPendingNetGame(FWorldContext& WorldContext, float DeltaSeconds)
{
}

void UEngine::CancelAllPending()
{
}

void UEngine::SetClientTravel(UPendingNetGame* PendingNetGame, const TCHAR* NextURL, ETravelType InTravelType)
{
}

UNetDriver* UEngine::FindNamedNetDriver(const UWorld* InWorld, FName NetDriverName)
{
	return InWorld ? InWorld->GetNetDriver() : nullptr;
}

bool UEngine::CreateNamedNetDriver(UWorld* InWorld, FName NetDriverName, FName NetDriverDefinition)
{
	const FNetDriverDefinition* Definition = NetDriverDefinitions.FindByPredicate([NetDriverDefinition](const FNetDriverDefinition& Each) { return Each.DefName == NetDriverDefinition; });
	UClass* Class = Definition ? StaticLoadClass(UNetDriver::StaticClass(), nullptr, *Definition->DriverClassName.ToString()) : nullptr;
	if (!Class || InWorld->GetNetDriver())
	{
		return false;
	}
	UNetDriver* Driver = NewObject<UNetDriver>(InWorld, Class);
	Driver->SetWorld(InWorld);
	InWorld->SetNetDriver(Driver);
	return true;
}

void UEngine::DestroyNamedNetDriver(UWorld* InWorld, FName NetDriverName)
{
	if (UNetDriver* Driver = FindNamedNetDriver(InWorld, NetDriverName))
	{
		Driver->Shutdown();
		InWorld->SetNetDriver(nullptr);
	}
}

void UEngine::ShutdownWorldNetDriver(UWorld* InWorld)
{
	DestroyNamedNetDriver(InWorld, FName());
}

bool UWorld::Listen(FURL& InURL)
{
	return true;	// without a driver in the configuration the server stays by itself
}

void UGameInstance::ReceivedNetworkEncryptionToken(const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate)
{
	Delegate.ExecuteIfBound(FEncryptionKeyResponse(EEncryptionResponse::Failure, TEXT("ReceivedNetworkEncryptionToken not implemented")));
}

void UGameInstance::ReceivedNetworkEncryptionAck(const FOnEncryptionKeyResponse& Delegate)
{
	Delegate.ExecuteIfBound(FEncryptionKeyResponse(EEncryptionResponse::Failure, TEXT("ReceivedNetworkEncryptionAck not implemented")));
}
