import { type ReactNode, useEffect } from 'react';
import { ConfirmDialog } from '../../../elements/ConfirmDialog';
import { useReplaceQuestion } from './insertBlocks';

const close = () => useReplaceQuestion.setState({ question: null });

export function ReplaceBlockDialog(): ReactNode {
  const { question } = useReplaceQuestion();
  useEffect(() => close, []);
  if (!question) return null;
  const confirm = () => {
    close();
    question.replace();
  };
  return (
    <ConfirmDialog
      title={`A ${question.words} block already exists in this document.`}
      message="Do you want to replace it with the pasted block?"
      onConfirm={confirm}
      onCancel={close}
    />
  );
}
