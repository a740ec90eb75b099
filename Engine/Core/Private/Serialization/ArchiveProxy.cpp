/*
 * Wraps an archive in another one that starts with its state. The link to the innermost state lets
 * errors and engine versions reach both.
 */
#include "Serialization/ArchiveProxy.h"

#include "Containers/UnrealString.h"
#include "Serialization/CustomVersion.h"

FArchiveProxy::FArchiveProxy(FArchive& InInnerArchive)
	: FArchive(InInnerArchive)
	, InnerArchive(InInnerArchive)
{
	LinkProxy(InnerArchive.GetInnermostState(), *this);
}

// InnerArchive must still exist here, so the proxy has to be destroyed first.
FArchiveProxy::~FArchiveProxy() { UnlinkProxy(InnerArchive.GetInnermostState(), *this); }

FString FArchiveProxy::GetArchiveName() const { return InnerArchive.GetArchiveName(); }

void FArchiveProxy::SetSerializedProperty(FProperty* InProperty)
{
	FArchive::SetSerializedProperty(InProperty);
	InnerArchive.SetSerializedProperty(InProperty);
}
