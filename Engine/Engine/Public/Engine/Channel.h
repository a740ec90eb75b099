#pragma once

#include "Containers/Deque.h"
#include "Net/DataBunch.h"
#include "Templates/UniquePtr.h"

class UNetConnection;

/**
 * One stream of bunches within a connection. Reliable ones arrive in order and exactly once; others may be lost, and never
 * arrive after a later one.
 *
 * Channels belong to their connection and are no objects: a server has one for each actor that each client knows.
 */
class ENGINE_API UChannel
{
public:
	UChannel(UNetConnection* InConnection, int32 InChIndex, bool bInOpenedLocally);
	virtual ~UChannel();
	UChannel(const UChannel&) = delete;
	UChannel& operator=(const UChannel&) = delete;

	UNetConnection* Connection;
	int32 ChIndex;
	uint8 OpenedLocally : 1;
	uint8 Closing : 1; // the last bunch is on its way
	uint8 Broken : 1; // what still arrives is passed over

	/** Splits what is too long for a packet; that, and what follows reliable bunches on their way, becomes reliable too. False if the bunch was refused. */
	bool SendBunch(FOutBunch& Bunch);
	virtual void Close(EChannelCloseReason Reason);
	/** Reliable bunches whose arrival is not known. */
	int32 NumUnacked() const { return OutReliable.Num(); }
	int32 GetLastSent() const { return NextOutSequence - 1; }
	int32 GetFirstUnacked() const { return OutReliable.IsEmpty() ? NextOutSequence : OutReliable.First().Sequence; }

protected:
	friend class UNetConnection;

	/** A whole bunch, in order. */
	virtual void ReceivedBunch(FInBunch& Bunch) = 0;
	// What became of a packet with unreliable bunches of this channel
	virtual void ReceivedAck(int32 PacketId) {}
	virtual void ReceivedNak(int32 PacketId) {}
	/** An unreliable bunch went into this packet. */
	virtual void WrotePacket(int32 PacketId) {}
	/** Both ends are done with the channel; it is deleted after this. */
	virtual void CleanUp(EChannelCloseReason Reason) {}

private:
	struct FOutRecord
	{
		int32 Sequence;
		bool bAcked = false;
		int64 NumBits;
		TArray<uint8> Bits; // with the header
	};
	/** What has come in and cannot be passed on yet. */
	struct FIncoming
	{
		int32 NextSequence = 1;
		TArray<TUniquePtr<FInBunch>> Early; // reliable ones that overtook others
		TArray<TUniquePtr<FInBunch>> Waiting; // until what they build on is here
		FBitWriter Partial{ 0, true };
		bool bHasPartial = false;
		bool bPartialOpens = false;
	};

	void AddReliable(const FOutBunch& Bunch, int64 FirstBit, int64 NumBits, uint32 RequiredExports);
	FOutRecord* FindRecord(int32 Sequence);
	void AckReliable(int32 Sequence);
	void NakReliable(int32 Sequence);

	FIncoming& GetIncoming();
	void ReceivedRawBunch(TUniquePtr<FInBunch> Bunch);
	/** Everything that the bunch builds on is here. */
	bool CanRead(const FInBunch& Bunch) const;
	void ReceivedInOrder(TUniquePtr<FInBunch> Bunch);
	void Join(FInBunch& Bunch);
	void Dispatch(FInBunch& Bunch);
	void ReleaseAll();
	/** Passes on what waited for paths. True when nothing waits any more. */
	bool DispatchWaiting();

	TDeque<FOutRecord> OutReliable; // in order of their sequence
	int32 NextOutSequence = 1;
	EChannelCloseReason CloseReason = EChannelCloseReason::Destroyed;
	bool bPeerClosed = false;
	TUniquePtr<FIncoming> Incoming;
};
