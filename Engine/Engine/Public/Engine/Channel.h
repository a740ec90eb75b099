#pragma once

#include "Containers/Deque.h"
#include "Net/DataBunch.h"
#include "Templates/UniquePtr.h"

class UNetConnection;

/**
 * One stream of bunches within a connection. Reliable bunches arrive in order and exactly once. Unreliable ones may be lost. They never arrive after a later
 * one, unless they still wait for the reliable one that they name (FOutBunch::After).
 *
 * Channels are owned by their connection and are not UObjects, because a server has one for every actor on every client.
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
	/** The number of reliable bunches that are not acknowledged yet. */
	int32 NumOutRec = 0;
	uint8 OpenedLocally : 1;
	uint8 OpenAcked : 1; // Whether the other end has received the whole bunch that opened the channel here.
	uint8 Closing : 1; // The closing bunch has been sent.
	uint8 Broken : 1; // Bunches that still arrive are ignored.

	/**
	 * Sends a bunch, and returns false if it was refused. A bunch that opens or closes the channel, that is too long for a packet, or that must come after
	 * one that is still queued, is sent reliably in any case. The bunch tells afterwards whether it was. If it was not, it is in the packet that the
	 * connection sends next.
	 */
	bool SendBunch(FOutBunch& Bunch);
	virtual void Close(EChannelCloseReason Reason);
	int32 GetLastSent() const { return NextOutSequence - 1; }
	int32 GetFirstUnacked() const { return OutReliable.IsEmpty() ? NextOutSequence : OutReliable.First().Sequence; }

protected:
	friend class UNetConnection;

	/** Called for each complete bunch, in order. */
	virtual void ReceivedBunch(FInBunch& Bunch) = 0;
	// Called when a packet with unreliable bunches of this channel was acknowledged or lost.
	virtual void ReceivedAck(int32 PacketId) {}
	virtual void ReceivedNak(int32 PacketId) {}
	/** Called when both ends have closed the channel, just before it is deleted. */
	virtual void CleanUp(EChannelCloseReason Reason) {}

	/** Returns whether a reliable bunch still waits for its first turn on the line. */
	bool IsQueued(int32 Sequence) const;

private:
	struct FOutRecord
	{
		int32 Sequence;
		int32 NumSent = 0; // how often it was sent
		bool bAcked = false;
		bool bOpens = false; // Whether this is a part of the bunch that opens the channel.
		bool bIsBulk = false; // Whether it goes out in the connection's bulk queue.
		int64 NumBits;
		TArray<uint8> Bits; // with the header
	};
	/** The received bunches that cannot be dispatched yet. */
	struct FIncoming
	{
		int32 NextSequence = 1;
		TArray<TUniquePtr<FInBunch>> Early; // Bunches that arrived ahead of earlier reliable ones.
		TArray<TUniquePtr<FInBunch>> Waiting; // Bunches that wait until they can be read.
		FBitWriter Partial{ 0, true };
		bool bHasPartial = false;
		bool bPartialOpens = false;
	};

	void AddReliable(const FOutBunch& Bunch, int64 FirstBit, int64 NumBits, uint32 RequiredExports, bool bIsBulk);
	FOutRecord* FindRecord(int32 Sequence);
	const FOutRecord* FindRecord(int32 Sequence) const { return const_cast<UChannel*>(this)->FindRecord(Sequence); }
	void ForgetFirstReliable();
	void AckReliable(int32 Sequence);
	void NakReliable(int32 Sequence);

	FIncoming& GetIncoming();
	void ReceivedRawBunch(TUniquePtr<FInBunch> Bunch);
	/** Returns whether everything that the bunch depends on has arrived, and the server has time for the client that sent it. */
	bool CanRead(const FInBunch& Bunch) const;
	void ReceivedInOrder(TUniquePtr<FInBunch> Bunch);
	void Join(FInBunch& Bunch);
	void Dispatch(FInBunch& Bunch);
	void ReleaseAll();
	/** Dispatches the waiting bunches that can be read by now. Returns true when none is waiting any more. */
	bool DispatchWaiting();

	TDeque<FOutRecord> OutReliable; // in order of their sequence
	int32 NextOutSequence = 1;
	int32 LastBulkSequence = 0; // The last bunch in the bulk queue. Until it is acknowledged, later ones go there too.
	EChannelCloseReason CloseReason = EChannelCloseReason::Destroyed;
	bool bPeerClosed = false;
	TUniquePtr<FIncoming> Incoming;
};
