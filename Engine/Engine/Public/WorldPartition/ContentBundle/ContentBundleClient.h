#pragma once

#include "CoreMinimal.h"
#include "Templates/SharedPointer.h"

class UContentBundleDescriptor;

enum class EContentBundleClientState : uint8
{
	Unregistered,
	Registered,
	ContentInjectionRequested,
	ContentRemovalRequested,
	RegistrationFailed,
};

/** Asks for the content of one bundle. Every partitioned world of the process follows the request at its next streaming update. Game thread only. */
class ENGINE_API FContentBundleClient
{
public:
	/** Returns null without a descriptor. The registration fails if the descriptor is in no asset. */
	static TSharedPtr<FContentBundleClient> CreateClient(const UContentBundleDescriptor* InDescriptor, const FString& InDisplayName);

	FContentBundleClient(const UContentBundleDescriptor& InDescriptor, const FString& InDisplayName);
	FContentBundleClient(const FContentBundleClient&) = delete;
	FContentBundleClient& operator=(const FContentBundleClient&) = delete;
	~FContentBundleClient();

	// A client that is not registered ignores these requests.
	void RequestContentInjection() { Request(EContentBundleClientState::ContentInjectionRequested); }
	void RequestRemoveContent() { Request(EContentBundleClientState::ContentRemovalRequested); }
	void RequestUnregister() { Request(EContentBundleClientState::Unregistered); }

	EContentBundleClientState GetState() const { return State; }
	const FString& GetDisplayName() const { return DisplayName; }

private:
	friend class UWorldPartition;

	/** Returns whether any client asks for the content of a bundle. */
	static bool IsInjectionRequested(FName InPackageRoot);
	void Request(EContentBundleClientState NewState);

	FName PackageRoot;
	FString DisplayName;
	EContentBundleClientState State;
};
