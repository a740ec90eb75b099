/*
 * Keeps track of which content bundles want their cells in the world. A client takes its package
 * root from a descriptor, and its requests put it on or off a shared list. The world partition
 * asks IsInjectionRequested about a root and injects or removes the cells accordingly.
 */
#include "UObject/Package.h"
#include "WorldPartition/ContentBundle/ContentBundleClient.h"
#include "WorldPartition/ContentBundle/ContentBundleDescriptor.h"

FString UContentBundleDescriptor::GetPackageRoot() const { return GetOutermost() != GetTransientPackage() ? GetOutermost()->GetName() : FString(); }

/** The clients that ask for their content. The list is never destroyed, because a client may outlive the static objects. */
static TArray<const FContentBundleClient*>& GetInjectingClients()
{
	static TArray<const FContentBundleClient*>* const Clients = new TArray<const FContentBundleClient*>();
	return *Clients;
}

TSharedPtr<FContentBundleClient> FContentBundleClient::CreateClient(const UContentBundleDescriptor* InDescriptor, const FString& InDisplayName)
{
	if (!InDescriptor)
	{
		return nullptr;
	}
	return MakeShared<FContentBundleClient>(*InDescriptor, InDisplayName);
}

// A descriptor in the transient package has no root, so its client starts as RegistrationFailed.
FContentBundleClient::FContentBundleClient(const UContentBundleDescriptor& InDescriptor, const FString& InDisplayName)
	: PackageRoot(*InDescriptor.GetPackageRoot())
	, DisplayName(InDisplayName)
	, State(PackageRoot.IsNone() ? EContentBundleClientState::RegistrationFailed : EContentBundleClientState::Registered)
{}

// The list holds raw pointers, so a dying client must leave it.
FContentBundleClient::~FContentBundleClient() { RequestUnregister(); }

void FContentBundleClient::Request(EContentBundleClientState NewState)
{
	// Both states are final: no later request can revive such a client.
	if (State == EContentBundleClientState::Unregistered || State == EContentBundleClientState::RegistrationFailed)
	{
		return;
	}
	State = NewState;
	if (State == EContentBundleClientState::ContentInjectionRequested)
	{
		// AddUnique makes a repeated request harmless, since one Remove suffices afterwards.
		GetInjectingClients().AddUnique(this);
	}
	else
	{
		GetInjectingClients().Remove(this);
	}
}

bool FContentBundleClient::IsInjectionRequested(FName InPackageRoot)
{
	return GetInjectingClients().ContainsByPredicate([InPackageRoot](const FContentBundleClient* Client) { return Client->PackageRoot == InPackageRoot; });
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ContentBundleDescriptor)
